import { place } from '../../../frame/place.ts';
import { registerForm } from '../guide-view.tsx';
import { GuideList } from '../list/guide-list.tsx';
import { LoginStep } from '../list/login-step.tsx';
import { registerScreens, screens } from '../screens.ts';
import { AppStep } from './app-step.tsx';

/** At the member site the way begins earlier: with signing in, and with getting the program. */
export function startSiteGuide(): void {
  registerScreens({ login: { view: LoginStep }, app: { view: AppStep, isLong: true } });
  if (place.isGuest) registerForm(() => <GuideList screens={screens.value} />);
}
