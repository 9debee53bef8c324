import type { MyScreenAspect } from '../../../../../rules/records.ts';
import { createStore } from '../../../saving/store.ts';
import { readLayout } from '../../my-screen/index.ts';
import { say } from '../records/requests.ts';

/** The streamer's my screen that is on stream. One that can't be read leaves what was read before. */
const store = createStore(() => readLayout());
export const { value: myLayout, state: myLayoutState } = store;

let reading: Promise<boolean> | null = null;

/** It may have changed since the last read began. */
export function readMyLayout(): Promise<boolean> {
  const mine = store.read().finally(() => {
    if (reading === mine) reading = null;
  });
  reading = mine;
  return mine;
}

/** For the streamer, who is told when there is none to show. */
export async function showMyLayout(): Promise<void> {
  void readMyLayout();
  if (!(await aspectOfMyScreen())) say('マイ画面の配置を読み込めませんでした（部品なしで表示します）。');
}

/** Null when nobody knows it: then no frame may be fitted into it. */
export async function aspectOfMyScreen(): Promise<MyScreenAspect | null> {
  if (!reading && !myLayout.peek()) void readMyLayout();
  while (reading) await reading;
  return myLayout.peek()?.aspect ?? null;
}
