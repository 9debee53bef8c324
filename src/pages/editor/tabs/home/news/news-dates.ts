import { weekdayOf, ymd } from '../../../../../rules/days.ts';

type Order = 'ymd' | 'dmy' | 'dot' | 'zh';

/**
 * How each language writes a day, and its weekdays from Sunday on. Browsers don't have the names of all of them, and give
 * English ones in their place.
 */
// biome-ignore format: a line for each.
const NEWS_DATE_FMT: Readonly<Record<string, readonly [Order, string]>> = {
  en: ['ymd', 'Sun Mon Tue Wed Thu Fri Sat'],
  id: ['ymd', 'Min Sen Sel Rab Kam Jum Sab'],
  it: ['ymd', 'dom lun mar mer gio ven sab'],
  ko: ['ymd', '일 월 화 수 목 금 토'],
  pt: ['ymd', 'dom seg ter qua qui sex sáb'],
  ru: ['ymd', 'вс пн вт ср чт пт сб'],
  th: ['ymd', 'อาทิตย์ จันทร์ อังคาร พุธ พฤหัส ศุกร์ เสาร์'],
  ar: ['ymd', 'الأحد الاثنين الثلاثاء الأربعاء الخميس الجمعة السبت'],
  tl: ['ymd', 'Lin Lun Mar Miy Huw Biy Sab'],
  sv: ['ymd', 'sön mån tis ons tors fre lör'],
  hu: ['ymd', 'V H K Sze Cs P Szo'],
  ne: ['ymd', 'आइत सोम मङ्गल बुध बिहि शुक्र शनि'],
  fa: ['ymd', 'یکشنبه دوشنبه سه‌شنبه چهارشنبه پنجشنبه جمعه شنبه'],
  lt: ['ymd', 'sk pr an tr kt pn št'],
  mn: ['ymd', 'Ня Да Мя Лх Пү Ба Бя'],
  si: ['ymd', 'ඉරිදා සඳුදා අඟහ බදාදා බ්‍රහස් සිකු සෙන'],
  zu: ['ymd', 'Son Mso Bil Tha Sin Hla Mgq'],
  es: ['dmy', 'dom lun mar mié jue vie sáb'],
  fr: ['dmy', 'dim lun mar mer jeu ven sam'],
  vi: ['dmy', 'CN T2 T3 T4 T5 T6 T7'],
  nl: ['dmy', 'zo ma di wo do vr za'],
  ms: ['dmy', 'Ahd Isn Sel Rab Kha Jum Sab'],
  hi: ['dmy', 'रवि सोम मंगल बुध गुरु शुक्र शनि'],
  ur: ['dmy', 'اتوار پیر منگل بدھ جمعرات جمعہ ہفتہ'],
  bn: ['dmy', 'রবি সোম মঙ্গল বুধ বৃহস্পতি শুক্র শনি'],
  ta: ['dmy', 'ஞாயி திங் செவ் புத வியா வெள் சனி'],
  te: ['dmy', 'ఆది సోమ మంగళ బుధ గురు శుక్ర శని'],
  mr: ['dmy', 'रवि सोम मंगळ बुध गुरु शुक्र शनि'],
  el: ['dmy', 'Κυρ Δευ Τρί Τετ Πέμ Παρ Σάβ'],
  km: ['dmy', 'អាទិត្យ ចន្ទ អង្គារ ពុធ ព្រហ សុក្រ សៅរ៍'],
  my: ['dmy', 'တနင်္ဂနွေ တနင်္လာ အင်္ဂါ ဗုဒ္ဓဟူး ကြာသပတေး သောကြာ စနေ'],
  sw: ['dmy', 'Jumapili Jumatatu Jumanne Jumatano Alhamisi Ijumaa Jumamosi'],
  ca: ['dmy', 'dg dl dt dc dj dv ds'],
  lo: ['dmy', 'ອາທິດ ຈັນ ອັງຄານ ພຸດ ພະຫັດ ສຸກ ເສົາ'],
  am: ['dmy', 'እሑድ ሰኞ ማክሰ ረቡዕ ሐሙስ ዓርብ ቅዳሜ'],
  ha: ['dmy', 'Lah Lit Tal Lar Alh Jum Asa'],
  yo: ['dmy', 'Àìkú Ajé Ìsẹ́gun Ọjọ́rú Ọjọ́bọ Ẹtì Àbámẹ́ta'],
  de: ['dot', 'So Mo Di Mi Do Fr Sa'],
  tr: ['dot', 'Paz Pzt Sal Çar Per Cum Cmt'],
  pl: ['dot', 'niedz pon wt śr czw pt sob'],
  uk: ['dot', 'нд пн вт ср чт пт сб'],
  ro: ['dot', 'dum lun mar mie joi vin sâm'],
  cs: ['dot', 'ne po út st čt pá so'],
  et: ['dot', 'P E T K N R L'],
  he: ['dot', 'א׳ ב׳ ג׳ ד׳ ה׳ ו׳ שבת'],
  kk: ['dot', 'жс дс сс ср бс жм сб'],
  uz: ['dot', 'Yak Dush Sesh Chor Pay Jum Shan'],
  az: ['dot', 'B B.E Ç.A Ç C.A C Ş'],
  da: ['dot', 'søn man tirs ons tors fre lør'],
  nb: ['dot', 'søn man tir ons tor fre lør'],
  fi: ['dot', 'su ma ti ke to pe la'],
  sk: ['dot', 'ne po ut st št pi so'],
  bg: ['dot', 'нд пн вт ср чт пт сб'],
  sr: ['dot', 'нед пон уто сре чет пет суб'],
  hr: ['dot', 'ned pon uto sri čet pet sub'],
  lv: ['dot', 'Svētd Pirmd Otrd Trešd Ceturtd Piektd Sestd'],
  sl: ['dot', 'ned pon tor sre čet pet sob'],
  ka: ['dot', 'კვი ორშ სამ ოთხ ხუთ პარ შაბ'],
  hy: ['dot', 'կիր երկ երք չրք հնգ ուր շբթ'],
  zh: ['zh', '日 一 二 三 四 五 六'],
  cn: ['zh', '日 一 二 三 四 五 六'],
};
const JAPANESE = ['ymd', '日 月 火 水 木 金 土'] as const;

/** "2026/11/22 (日)" */
export function newsDateLabel(day: string, language: string): string {
  const parts = day.split('-');
  const [order, names] = (parts.length === 3 && NEWS_DATE_FMT[language]) || JAPANESE;
  const weekday = names.split(' ')[weekdayOf(day)] ?? '';
  const written = order === 'dmy' || order === 'dot' ? parts.reverse() : parts;
  const date = written.join(order === 'dot' ? '.' : '/');
  return order === 'zh' ? `${date}（${weekday}）` : `${date} (${weekday})`;
}

const DAY_MS = 24 * 60 * 60 * 1000;

export function newsAgo(day: string, now: Date): string {
  const days = (Date.parse(ymd(now)) - Date.parse(day)) / DAY_MS;
  if (Number.isNaN(days)) return '';
  if (days <= 0) return '今日';
  if (days === 1) return '昨日';
  if (days <= 30) return `${days}日前`;
  return days < 365 ? `${Math.floor(days / 30)}ヶ月前` : `${Math.floor(days / 365)}年前`;
}
