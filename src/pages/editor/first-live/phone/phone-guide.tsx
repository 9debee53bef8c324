import { effect } from '@preact/signals';
import { render } from 'preact';
import { platformOf } from '../../../../rules/platforms.ts';
import { loadProfile, saveChannelIdReq } from '../../account/index.ts';
import { Guarded } from '../../ui/index.ts';
import { facts } from '../guide.ts';
import { GuideList } from '../list/guide-list.tsx';
import { LoginStep } from '../list/login-step.tsx';
import { restoreProgress } from '../progress.ts';
import type { Screens } from '../screens.ts';
import { namelessIn } from '../site-fields.ts';
import { ConnectStep } from '../steps/connect-step.tsx';
import { SiteStep } from '../steps/site-step.tsx';
import { PhonePicks } from './phone-picks.tsx';

const SCREENS: Screens = {
  login: { view: LoginStep },
  svc: { view: SiteStep },
  mpick: { view: PhonePicks },
  connect: { view: ConnectStep },
};

export function followFacts(take: (facts: { hasSite: boolean; isLive: boolean }) => unknown): void {
  restoreProgress();
  void loadProfile();
  effect(() => {
    const { hasSite, isLive } = facts.value;
    take({ hasSite, isLive });
  });
}

export function drawGuide(element: HTMLElement): void {
  const view = (
    <Guarded name="はじめに">
      <GuideList screens={SCREENS} />
    </Guarded>
  );
  render(element.isConnected ? view : null, element);
}

export async function saveTyped(name: string, typed: string) {
  const site = platformOf(name);
  const text = typed.trim();
  const nameless = namelessIn(site, text);
  if (nameless) return { ok: false, message: nameless };
  const { wrong, isStored } = await saveChannelIdReq(site, text);
  return wrong ? { ok: false, message: wrong, ...(isStored && { saved: true }) } : { ok: true };
}
