import { withCommas } from '../text.ts';
import { numberOr } from '../values.ts';

/**
 * Paid messages come in the viewer's currency, and coin rules count yen. A fixed table makes one of the other, so that
 * it never depends on a rate service. The member site has the same table.
 */

/**
 * Yen for one unit, by ISO 4217 code: every currency in which YouTube takes money. The rates are those of September 2026,
 * and are revised by hand. The editor quotes that of the dollar.
 */
export const YEN_PER: Readonly<Record<string, number>> = {
  JPY: 1,
  USD: 150,
  EUR: 165,
  GBP: 195,
  CAD: 108,
  AUD: 98,
  NZD: 90,
  TWD: 4.7,
  HKD: 19,
  SGD: 115,
  KRW: 0.11,
  CNY: 21,
  THB: 4.3,
  PHP: 2.6,
  IDR: 0.0093,
  MYR: 34,
  VND: 0.0059,
  INR: 1.75,
  MXN: 8,
  BRL: 27,
  ARS: 0.13,
  CLP: 0.16,
  COP: 0.037,
  PEN: 40,
  CHF: 175,
  SEK: 14,
  NOK: 14,
  DKK: 22,
  PLN: 38,
  CZK: 6.5,
  HUF: 0.42,
  TRY: 3.7,
  ZAR: 8.3,
  ILS: 40,
  AED: 41,
  SAR: 40,
  RUB: 1.7,
  PYG: 0.019,
  CRC: 0.29,
  BGN: 84,
  RON: 33,
  QAR: 41,
  BOB: 21.5,
  GTQ: 19.4,
  BAM: 84,
  BYN: 46,
  DOP: 2.4,
  EGP: 3.0,
  HNL: 5.8,
  HRK: 22,
  ISK: 1.1,
  KES: 1.15,
  MKD: 2.7,
  NIO: 4.1,
  RSD: 1.4,
  UAH: 3.6,
  UYU: 3.7,
};

/** A longer mark stands before those that it contains. */
const SYMBOLS: readonly [mark: string, code: string][] = [
  ['US$', 'USD'],
  ['CA$', 'CAD'],
  ['NZ$', 'NZD'],
  ['NT$', 'TWD'],
  ['HK$', 'HKD'],
  ['MX$', 'MXN'],
  ['A$', 'AUD'],
  ['R$', 'BRL'],
  ['S$', 'SGD'],
  ['CN¥', 'CNY'],
  ['¥', 'JPY'],
  ['￥', 'JPY'],
  ['€', 'EUR'],
  ['£', 'GBP'],
  ['₩', 'KRW'],
  ['₹', 'INR'],
  ['₱', 'PHP'],
  ['₫', 'VND'],
  ['฿', 'THB'],
  ['₺', 'TRY'],
  ['₪', 'ILS'],
  ['₽', 'RUB'],
  ['$', 'USD'],
];

export interface YenConversion {
  yen: number;
  /** It was another currency, and is yen now. */
  converted: boolean;
  /** The table has the currency. */
  known: boolean;
  /** For the log. Empty where there is nothing to remark. */
  note: string;
}

/** The code of an amount as YouTube shows it, such as "$5.00" or "PHP 100.00". Empty when nothing names a currency. */
export function currencyOfText(text: string): string {
  const word = /\b[A-Z]{3}\b/.exec(text)?.[0] ?? '';
  if (word in YEN_PER) return word;
  return SYMBOLS.find(([mark]) => text.includes(mark))?.[1] ?? word;
}

/** The number of such an amount; 0 when there is none. */
export function amountOfText(text: string): number {
  const digits = text.replace(/[^\d.,]/g, '');
  // "5,00" has cents, "10,000" has thousands.
  const [, whole, cents] = /^(.*),(\d\d)$/.exec(digits) ?? [];
  const plain = whole === undefined ? digits.replaceAll(',', '') : `${whole.replace(/[.,]/g, '')}.${cents}`;
  return numberOr(plain, 0);
}

/** `shown`: the amount as viewers see it. What can't be converted counts as it is. */
export function toYen(amount: unknown, currency: string, shown: string): YenConversion {
  const number = numberOr(amount, 0);
  const code = currency.toUpperCase();
  const rate = YEN_PER[code];
  if (!code || code === 'JPY') return { yen: Math.round(number), converted: false, known: Boolean(code), note: '' };

  const text = shown.trim() || `${code} ${number}`;
  if (rate === undefined) {
    const note = `${text}＝換算できない通貨（そのままの数で数えます）`;
    return { yen: Math.round(number), converted: false, known: false, note };
  }
  // As a binary fraction, $0.41 × 150 would be a little less than 61.5.
  const yen = Math.round(Number((number * rate).toPrecision(12)));
  return { yen, converted: true, known: true, note: `${text} → 約${withCommas(yen)}円` };
}
