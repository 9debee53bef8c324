import { type ReadonlySignal, signal } from '@preact/signals';
import { currentSet, goBack } from './streamer-data.ts';

export const TABS = { overlay: 'オーバーレイ', game: 'ゲーム', real: 'リアル' } as const;
export type TopTab = keyof typeof TABS;

const chosen = signal<TopTab>('overlay');
export const topTab: ReadonlySignal<TopTab> = chosen;

/** An open set is left, also when its own tab is pressed again. */
export function setTopTab(tab: TopTab): void {
  if (currentSet.value) void goBack();
  chosen.value = tab;
}
