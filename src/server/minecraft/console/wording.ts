import { mcSafeName, mcSanitize } from './clean-text.ts';

/** One coloured piece of a chat line or title, as the game reads it. */
export interface TextPart {
  text: string;
  color: string;
  bold?: true;
}

/** "[QVR]" in a run from magenta to blue. */
export const BRAND: TextPart[] = [
  { text: '[', color: '#F52BFF' },
  { text: 'Q', color: '#C330FE' },
  { text: 'V', color: '#9235FE' },
  { text: 'R', color: '#603AFD' },
  { text: ']', color: '#2E3FFD' },
];

/**
 * The colour alone tells the platforms apart. TikTok's light blue would be hard to tell from Kick's green, and
 * Twitch's own purple from the brand's.
 */
export const PLATFORM_MARK: Record<string, string> = {
  youtube: '#FF0000',
  tiktok: '#000000',
  kick: '#53FC18',
  twitch: '#C77DFF',
};

/** Fades in for 0.5 s, stays for 3.5 s, fades out for 1 s. */
export const TITLE_TIMES = 'title @a times 10 70 20';

export const GOAL_COLORS = {
  label: '#55E0FF',
  num: '#FFFFFF',
  slash: '#888888',
  toGo: '#FFD24D',
  labelDone: '#FFAA00',
  numDone: '#FFEE55',
  complete: '#FF66CC',
};

export function mcTextPart(text: string, color: string): TextPart {
  return { text: mcSanitize(text), color };
}

/** "<name>: " and what the line says. */
export function mcChatNameBody(
  name: string,
  content: TextPart[],
  nameColor = 'yellow',
  sepColor = 'white',
): TextPart[] {
  return [{ text: mcSafeName(name), color: nameColor }, { text: ': ', color: sepColor }, ...content];
}
