import { effect } from '@preact/signals';
import { platformOf } from '../../../../../rules/platforms.ts';
import { registerSiteSetup, saveChannelIdReq } from '../../../account/index.ts';
import { facts, goTo } from '../guide.ts';
import { progressOn, restoreProgress } from '../progress.ts';
import { flowState, flowSteps, stepDone } from '../road.ts';

/** The guide for the site's phone page. What it draws loads only when it is opened. */

/** `onPhone`: how far the streamer is on the phone's own way. `list`: its steps, "login✓,svc,mpick,connect". */
export function guideProgress(onPhone: boolean): { done: number; total: number; list: string } {
  const now = { ...facts.peek(), ...progressOn(onPhone) };
  const { done, total } = flowState(now);
  return {
    done,
    total,
    list: flowSteps(now)
      .map((id) => `${id}${stepDone(id, now) ? '✓' : ''}`)
      .join(),
  };
}

/** `onChange`: the streamer has come further, or must do a step again. */
export function followGuide(onChange: () => unknown): void {
  restoreProgress();
  registerSiteSetup(() => goTo('svc'));
  effect(() => {
    flowState(facts.value);
    onChange();
  });
}

/** Draws it into an element of the page, for as long as that is in it. */
export async function showGuide(element: HTMLElement): Promise<void> {
  const { drawGuide } = await import('./phone-guide.tsx');
  drawGuide(element);
}

/** What became of a channel's name that was typed on the phone. */
interface SavedChannel {
  ok: boolean;
  message?: string;
  /** It is stored, and still leads nowhere. */
  saved?: boolean;
}

export async function saveChannel(name: string, typed: string): Promise<SavedChannel> {
  const site = platformOf(name);
  const { wrong, isStored } = await saveChannelIdReq(site, typed);
  return wrong ? { ok: false, message: wrong, ...(isStored && { saved: true }) } : { ok: true };
}
