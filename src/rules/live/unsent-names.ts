import { asRecord } from '../values.ts';

const NAMES = ['tiktokId', 'minecraftUsername', 'twitchChannel'] as const;
type Name = (typeof NAMES)[number];

/** The streamer's names that the program itself works with. */
export type OwnNames = Partial<Record<Name, string>>;

/**
 * Those that the member site hasn't heard yet, each with the one that it has. An earlier version noted only which,
 * separated by commas.
 */
export function unsentNamesIn(noted: string | null): ReadonlyMap<Name, string | undefined> {
  const before = asRecord(parsed(noted ?? ''));
  return new Map(
    NAMES.filter((name) => noted?.includes(name)).map((name) => {
      const former = before[name];
      return [name, typeof former === 'string' ? former : undefined];
    }),
  );
}

/** Empty when the site has heard all. */
export function unsentNamesText(unsent: ReturnType<typeof unsentNamesIn>): string {
  return unsent.size > 0 ? JSON.stringify(Object.fromEntries(unsent), (_, former) => former ?? null) : '';
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
