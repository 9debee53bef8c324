import { render } from 'preact';
import { Guarded } from '../../../ui/index.ts';
import { GuideList } from '../list/guide-list.tsx';
import { LoginStep } from '../list/login-step.tsx';
import type { Screens } from '../screens.ts';
import { ConnectStep } from '../steps/connect-step.tsx';
import { SiteStep } from '../steps/site-step.tsx';
import { PhonePicks } from './phone-picks.tsx';

const SCREENS: Screens = {
  login: { view: LoginStep },
  svc: { view: SiteStep },
  mpick: { view: PhonePicks },
  connect: { view: ConnectStep },
};

export function drawGuide(element: HTMLElement): void {
  const view = (
    <Guarded name="はじめに">
      <GuideList screens={SCREENS} />
    </Guarded>
  );
  render(element.isConnected ? view : null, element);
}
