import { place } from '../../frame/place.ts';
import { progressOn } from '../progress.ts';
import { flowState, flowSteps, stepDone } from '../road.ts';

/** The guide for the site's phone page. Most of it loads after the page, for it isn't the first thing that is seen. */

const load = () => import('./phone-guide.tsx');

/** What the page has learnt of the streamer by now. */
let known = { hasSite: false, isLive: false };

/** `onPhone`: how far the streamer is on the phone's own way. `list`: its steps, "login✓,svc,mpick,connect". */
export function guideProgress(onPhone: boolean): { done: number; total: number; list: string } {
  const facts = { ...progressOn(onPhone), isGuest: place.isGuest, hasProgram: place.inProgram, ...known };
  const { done, total } = flowState(facts);
  const list = flowSteps(facts).map((id) => `${id}${stepDone(id, facts) ? '✓' : ''}`);
  return { done, total, list: list.join() };
}

/** `onChange`: the streamer has come further, or must do a step again. */
export async function followGuide(onChange: () => unknown): Promise<void> {
  const { followFacts } = await load();
  followFacts((facts) => {
    known = facts;
    onChange();
  });
}

/** Draws it into an element of the page, for as long as that is in it. */
export async function showGuide(element: HTMLElement): Promise<void> {
  const { drawGuide } = await load();
  drawGuide(element);
}

/** What became of a channel's name that was typed on the phone. */
interface SavedChannel {
  ok: boolean;
  message?: string;
  /** It is stored, and still leads nowhere. */
  saved?: boolean;
}

export async function saveChannel(site: string, typed: string): Promise<SavedChannel> {
  const { saveTyped } = await load();
  return saveTyped(site, typed);
}
