import { loadProfile } from '../account/index.ts';
import { registerHomeView, registerNextStep } from '../home/index.ts';
import { followFirstLive, homeFlowNext } from './guide.ts';
import { GuideView } from './guide-view.tsx';
import { restoreProgress } from './progress.ts';

/** Leads a newcomer from an empty program to the first live. */
export { flowGoStep } from './guide.ts';

export function startFirstLive(): void {
  restoreProgress();
  followFirstLive();
  registerNextStep(homeFlowNext);
  registerHomeView({
    name: 'guide',
    label: 'はじめに',
    icon: 'beginner',
    text: '上から順に進めると、配信に演出を出せる状態になります。',
    view: GuideView,
    onShow: () => void loadProfile(),
  });
}
