import { plainLetters } from '../../../rules/text.ts';

/** What a streamer types to name a YouTube channel. Only a channel id or a handle does it without asking YouTube. */

export type Target =
  | { kind: 'channel'; value: string }
  /** With its "@". */
  | { kind: 'handle'; value: string }
  | { kind: 'video'; value: string };

export const BAD_TARGET_MESSAGE =
  'この入力は読み取れませんでした。次のどれかを貼ってください：@なまえ（ハンドル） ／ チャンネルのURL ／ チャンネルID（UC で始まる24文字）';
export const VIDEO_URL_MESSAGE =
  '配信のURLは使えません。チャンネルのURL（https://www.youtube.com/channel/UC…）か、@なまえ（ハンドル）を貼ってください。';

/** Null when it can't be read. Letter case counts and stays. */
export function parseTarget(typed: string): Target | null {
  const text = plainLetters(decoded(typed));
  const channel = /UC[\w-]{22}/.exec(text);
  if (channel) return { kind: 'channel', value: channel[0] };
  // Letters of every language can stand in a handle, and none of ASCII's other signs.
  const handle =
    /youtube\.com\/(@[\w.\-\u{80}-\u{10ffff}]{3,30})/iu.exec(text) ?? /^(@[\w.\-\u{80}-\u{10ffff}]{3,30})$/u.exec(text);
  if (handle?.[1]) return { kind: 'handle', value: handle[1] };
  // Last: any word of eleven letters looks like a video.
  const video = videoIdFromUrl(text);
  return video ? { kind: 'video', value: video } : null;
}

/** Empty when the text names no video. */
export function videoIdFromUrl(text: string): string {
  const forms = [/[?&]v=([\w-]{11})/, /youtu\.be\/([\w-]{11})/, /\/live\/([\w-]{11})/, /^\s*([\w-]{11})\s*$/];
  return forms.map((form) => form.exec(text)?.[1]).find(Boolean) ?? '';
}

/** Browsers copy an address with its Japanese letters encoded. */
function decoded(text: string): string {
  try {
    return /%[\da-f]{2}/i.test(text) ? decodeURIComponent(text) : text;
  } catch {
    return text;
  }
}
