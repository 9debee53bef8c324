import type { BattleRecord, GiftTotal, StreamDay } from '../../../../../rules/editor/viewer-records.ts';
import { pageText } from '../../../ui/index.ts';
import { hhmm } from '../formats.ts';
import { nameOf } from '../person.ts';
import { resultWord } from '../review/result.ts';

/** The lists as a spreadsheet reads them. */

type Cell = string | number | null | undefined;

export function streamsCsv(streams: readonly StreamDay[]): string {
  const head = '日にち,始め,終わり,長さ（分）,コイン,バトルの点,来た人,初めて,いちばん応援してくれた人,その人のコイン';
  const rows = streams.map(({ day, firstAt, lastAt, minutes, coins, battlePts, viewers, first, top }) => [
    ...[day, hhmm(firstAt), hhmm(lastAt), minutes, coins, battlePts, viewers, first],
    ...[top && nameOf(top), top?.coins],
  ]);
  return toCsv(head, rows);
}

export function giftsCsv(gifts: readonly GiftTotal[]): string {
  const rows = gifts.map(({ name, count, coins, senders, top }) => [
    ...[name, count, coins, senders],
    ...[top && nameOf(top), top?.count],
  ]);
  return toCsv('ギフト,個数,コイン,送った人,いちばん送った人,その人の個数', rows);
}

export function battlesCsv(battles: readonly BattleRecord[]): string {
  const head =
    '日にち,終わった時刻,相手,相手のID,結果,自分の点,相手の点,グローブ（自分）,グローブ（相手）,応援1位,応援1位の点';
  const rows = battles.map(({ day, endMs, oppName, oppHandle, result, my, opp, gloves, oppGloves, fans }) => [
    ...[day, hhmm(endMs), oppName, oppHandle, pageText(resultWord(result)), my, opp, gloves, oppGloves],
    ...[fans[0]?.name, fans[0]?.score],
  ]);
  return toCsv(head, rows);
}

function toCsv(head: string, rows: readonly (readonly Cell[])[]): string {
  // Without the mark in front, spreadsheets take it for another script.
  return `\uFEFF${[pageText(head), ...rows.map((row) => row.map(cell).join(','))].join('\r\n')}`;
}

/** A name that looks like a formula stays a text. Spreadsheets in Japanese take the wide signs for the narrow ones. */
function cell(value: Cell): string {
  const text = String(value ?? '');
  const isNumber = text.trim() !== '' && Number.isFinite(Number(text));
  // Where a comma stands in numbers, spreadsheets divide at the semicolon, and then our quotation marks hold nothing together.
  const safe = isNumber ? text : text.replace(/(^|[;\t\r\n])(?="*[=+\-@＝＋－＠\t\r])/g, "$1'");
  return /[",\n\r]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe;
}

const RELEASE_MS = 2000;

export function saveCsv(name: string, text: string): void {
  const address = URL.createObjectURL(new Blob([text], { type: 'text/csv' }));
  const link = document.createElement('a');
  Object.assign(link, { href: address, download: name });
  link.click();
  setTimeout(() => URL.revokeObjectURL(address), RELEASE_MS);
}
