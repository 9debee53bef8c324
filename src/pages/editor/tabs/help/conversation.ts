/** What the streamer and the operators have written, from the member site and from the chat service in one row. */

/** A message as the member site keeps it. */
export interface SiteMessage {
  id: number;
  sender: string;
  /** "agency": a notice of the streamer's agency, which the operators pass on. */
  kind: string;
  body: string;
  /** What the streamer's own message was: "request:7", "bug:<report id>", "etc". */
  ref?: string;
  /** What an operator answers to. */
  refText?: { label: string; text: string } | null;
  files?: readonly SentFile[];
  read: boolean;
  /** Japan's time, as text. */
  at: string;
}

/** A message as the chat service gives it. */
export interface ChatMessage {
  id: number;
  from: string;
  text: string;
  files?: readonly SentFile[];
  at: string;
}

export interface SentFile {
  url: string;
  name: string;
  kind: string;
}

export interface InboxMessage {
  key: string;
  src: 'site' | 'chat';
  id: number;
  isOwn: boolean;
  isAgency: boolean;
  body: string;
  tag: Tag | '';
  /** Under it the operators have the streamer's log. */
  reportId: string;
  refText: SiteMessage['refText'];
  files: readonly SentFile[];
  read: boolean;
  at: string;
}

export type Tag = 'req' | 'bug' | 'agency' | 'etc';

export const INQ_TAGS: Readonly<Record<Tag, string>> = {
  req: 'リクエスト',
  bug: '不具合の報告',
  agency: '事務所の案内への返事',
  etc: 'そのほか',
};

/** Also as earlier versions wrote them. */
const TW_TAGS = new Map<string, Tag>([
  ...Object.entries(INQ_TAGS).map(([tag, label]) => [label, tag as Tag] as const),
  ['こうしてほしい', 'req'],
  ['うまく動かない', 'bug'],
]);

const HEAD = /^【([^】]{1,20})】\n?/;
const TAIL = /\n?（不具合の報告ID：([\w.-]+)）\s*$/;
const JAPAN_MS = 9 * 60 * 60 * 1000;

/** The one text in which the chat service keeps what a message is about. `chatRow` takes it apart again. */
export function twText(tag: Tag | '', text: string, reportId: string): string {
  const head = tag && `【${INQ_TAGS[tag]}】\n`;
  const tail = reportId && `${text && '\n'}（不具合の報告ID：${reportId}）`;
  return head + text + tail;
}

export function siteRow(message: SiteMessage): InboxMessage {
  const { id, sender, kind, body, ref = '', refText = null, files, read, at } = message;
  const [, about = '', reportId = ''] = /^(request|bug|etc)(?::(.*))?$/.exec(ref) ?? [];
  const tags: Readonly<Record<string, Tag>> = { request: 'req', bug: 'bug', etc: 'etc' };
  return {
    key: `i${id}`,
    src: 'site',
    id,
    isOwn: sender === 'member',
    isAgency: kind === 'agency',
    body,
    tag: tags[about] ?? '',
    reportId: about === 'bug' ? reportId : '',
    refText,
    files: files ?? [],
    read,
    at,
  };
}

/** `seen`: the last message of the operators that was marked read. */
export function chatRow({ id, from, text, files, at }: ChatMessage, seen: number): InboxMessage {
  const isOwn = from === 'you';
  const number = Number(id) || 0;
  const time = Date.parse(at);
  const row = {
    key: `t${id}`,
    src: 'chat',
    id: number,
    isOwn,
    isAgency: false,
    refText: null,
    files: Array.isArray(files) ? files : [],
    read: isOwn || number <= seen,
    at: Number.isNaN(time) ? '' : new Date(time + JAPAN_MS).toISOString().slice(0, 19).replace('T', ' '),
  } as const;
  if (!isOwn) return { ...row, body: text, tag: '', reportId: '' };

  const tag = TW_TAGS.get(HEAD.exec(text)?.[1] ?? '') ?? '';
  const rest = tag ? text.replace(HEAD, '') : text;
  const reportId = TAIL.exec(rest)?.[1] ?? '';
  const body = rest.replace(TAIL, '') || (reportId && '（配信のログと設定を送りました）');
  return { ...row, body, tag, reportId };
}

/** By their time. Those of one moment stay in the order in which they are given. */
export function inOrder(rows: readonly InboxMessage[]): InboxMessage[] {
  return [...rows].sort((a, b) => (a.at < b.at ? -1 : a.at > b.at ? 1 : 0));
}

/** The day as a heading. Empty when it isn't known. */
export function dayLabel(at: string, now = new Date()): string {
  const [, year = '', month = '', day = ''] = /^(\d{4})-(\d\d)-(\d\d)/.exec(at) ?? [];
  if (!year) return '';
  const isYear = Number(year) === now.getFullYear();
  if (isYear && Number(month) === now.getMonth() + 1 && Number(day) === now.getDate()) return '今日';
  return `${isYear ? '' : `${year}年`}${Number(month)}月${Number(day)}日`;
}

export function timeLabel(at: string): string {
  const [, hours, minutes] = / (\d\d):(\d\d)/.exec(at) ?? [];
  return hours ? `${Number(hours)}:${minutes}` : '';
}

/** Every second piece is an address to open. It may be followed by Japanese without a blank. */
export function splitLinks(text: string): string[] {
  return text.split(/(https:\/\/(?:[!#-&(-;=?-~]*[#-&(*+\-/-;=@-~])?)/);
}
