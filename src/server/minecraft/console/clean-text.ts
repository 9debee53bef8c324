/** What the game shows of a viewer whose name has nothing that it can show. */
const FALLBACK_NAME = '[QVR]';

/** Marks that pile up on a letter, joiners and variation selectors: the game draws them as boxes. */
const MARKS =
  /[\u0300-\u036f]|[\u1ab0-\u1aff]|[\u1dc0-\u1dff]|[\u20d0-\u20ff]|[\ufe00-\ufe0f]|[\ufe20-\ufe2f]|\u200d/gu;

/** A viewer's text as the game's font can show it; possibly nothing is left. */
export function mcSanitize(text: string | null | undefined): string {
  return (text ?? '')
    .normalize('NFKC') // Decorative letters become plain ones.
    .replaceAll('💎', '◆')
    .replace(/[\u{10000}-\u{10ffff}]|\p{Cc}/gu, '')
    .replace(MARKS, '')
    .replace(/\s{2,}/g, ' ')
    .trim();
}

export function mcSafeName(name: string | null | undefined): string {
  return mcSanitize(name) || FALLBACK_NAME;
}

/**
 * A viewer's name for a raw command. It may land inside a quoted text, which it must not close, or where a player is
 * expected, where "@a" would mean everybody.
 */
export function mcSafeCmdName(name: string | null | undefined, handle?: string | null): string {
  return safeInCommand(name) || safeInCommand(handle) || FALLBACK_NAME;
}

function safeInCommand(name: string | null | undefined): string {
  const plain = (name ?? '')
    .normalize('NFKC')
    .replace(/["'\\]|\p{Cc}/gu, '')
    .replace(/\s{2,}/g, ' ')
    .replace(/^[\s@]+/, '')
    // "say" puts everybody's names in the place of an "@e", also in the middle of a word.
    .replace(/@(?=[aenprs])/g, '＠')
    .trimEnd();
  return [...plain].slice(0, 48).join('');
}
