import { plainLetters, textOf } from '../text.ts';

/**
 * The form in which a TikTok id is stored and used to connect: the bare name in lower case, for an id with capitals
 * fails to connect. The streamer may also paste the address of the profile or of the live page.
 */
export function normalizeTiktokId(value: unknown): string {
  const text = plainLetters(textOf(value ?? ''));
  const name = /tiktok\.com\/@([^/?#]*)/i.exec(text)?.[1] ?? text;
  return name.replace(/^@+/, '').trim().toLowerCase();
}

/**
 * What is wrong with such an id, for the streamer. A short address holds no name, and no live connects with it, nor with a
 * mail address or a first and last name.
 */
export function wrongInTiktokId(id: string): string {
  return /[/@\s]/.test(id) ? 'TikTok ID を入れてください（tiktok.com/@ のうしろの名前）' : '';
}
