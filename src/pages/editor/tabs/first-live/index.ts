import { loadProfile } from '../../account/index.ts';
import { registerHowToPaste } from '../../frame/stream-address.tsx';
import { registerHomeView, registerNextStep } from '../home/index.ts';
import { flowGoStep, followFirstLive, homeFlowNext } from './from-home.ts';
import { GuideView } from './guide-view.tsx';
import { restoreProgress } from './progress.ts';

/** Leads a newcomer from an empty program to the first live. */

export function startFirstLive(): void {
  restoreProgress();
  followFirstLive();
  registerNextStep(homeFlowNext);
  registerHowToPaste(() => flowGoStep('gameov'));
  registerHomeView({
    name: 'guide',
    label: 'はじめに',
    icon: 'beginner',
    text: '上から順に進めると、配信に演出を出せる状態になります。',
    view: GuideView,
    onShow: () => void loadProfile(),
  });
}
