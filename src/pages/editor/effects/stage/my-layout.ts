import type { MyScreenAspect } from '../../../../rules/records.ts';
import { readLayout } from '../../my-screen/index.ts';
import { createStore } from '../../saving/store.ts';
import { say } from '../records/requests.ts';

/** The streamer's my screen that is on stream. One that can't be read leaves what was read before. */
const store = createStore(() => readLayout());
export const { value: myLayout, state: myLayoutState } = store;

let reading: Promise<boolean> | null = null;

export function readMyLayout(): Promise<boolean> {
  reading ??= read().finally(() => {
    reading = null;
  });
  return reading;
}

async function read(): Promise<boolean> {
  const isRead = await store.read();
  if (!isRead && !myLayout.peek()) say('マイ画面の配置を読み込めませんでした（部品なしで表示します）。');
  return isRead;
}

/** Null when nobody knows it: then no frame may be fitted into it. */
export async function aspectOfMyScreen(): Promise<MyScreenAspect | null> {
  if (reading || !myLayout.peek()) await readMyLayout();
  return myLayout.peek()?.aspect ?? null;
}
