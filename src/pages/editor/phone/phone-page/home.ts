import { textOf } from '../../../../rules/text.ts';
import { esc } from '../../../overlays/shared/text.ts';
import { mobileHomeGames } from '../../sets/games/index.ts';
import { followHomeRows, homeMobileRows, openPick } from '../../tabs/home/phone/index.ts';
import { JA_VIEWER, piecesOf } from '../../ui/index.ts';

/** What the phone page's own home shows. */
export const homeNames = {
  homeMobileRows,
  mobileHomeGames,
  homePickOpen: (key?: unknown) => openPick(textOf(key ?? '')),
  /** The markup of a name that breaks only between words. In other languages it is one text, or it is never translated. */
  jaWbr(name?: unknown): string {
    const text = textOf(name ?? '');
    return JA_VIEWER() ? piecesOf(text).map(esc).join('<wbr>') : esc(text);
  },
};

/** A window event: the rows of its home are others now, or the streamer has come further in the guide. */
const HOME_CHANGED = 'qvm-home';

export function homeHasChanged(): void {
  dispatchEvent(new Event(HOME_CHANGED));
}

export const followHome = () => followHomeRows(homeHasChanged);
