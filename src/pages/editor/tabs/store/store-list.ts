import { computed, effect } from '@preact/signals';
import type { SellerData, StoreList, StoreWork } from '../../../../rules/editor/store-records.ts';
import { shaped } from '../../../../rules/shape.ts';
import { reasonOf } from '../../saving/request.ts';
import { createStore, type Store } from '../../saving/store.ts';
import { askStore } from './request.ts';
import { SELLER, STORE_LIST } from './shapes.ts';

/** What the member site has told of the store. Whoever may not see the store gets no list, and then there is none. */
const list = createStore<StoreList>(async () => {
  const answer = await askStore('GET', 'list');
  return answer.ok ? { ...answer, data: shaped(STORE_LIST, answer.data) } : answer;
});

export const storeList = computed(() => list.value.value ?? STORE_LIST.none);
export const ownedCount = computed(() => storeList.value.works.filter(({ owned }) => owned).length);

/** A failure takes nothing away. */
export async function readStore(): Promise<void> {
  await list.read();
  const state = list.state.peek();
  if (state.is === 'failed' && state.status !== 404) console.warn('[studio] ストアを読めませんでした', reasonOf(state));
}

/** Perhaps the site answers only later, and for whom there is no store never. */
export function storeIsThere(): Promise<void> {
  return new Promise((resolve) => {
    effect(() => {
      if (list.value.value) resolve();
    });
  });
}

export function findWork(id: number): StoreWork | undefined {
  return storeList.peek().works.find((work) => work.id === id);
}

/** What an answer has changed of a work. */
export function changeWork(id: number, fields: Partial<StoreWork>): void {
  amend(list, (value) => ({
    ...value,
    works: value.works.map((work) => (work.id === id ? { ...work, ...fields } : work)),
  }));
}

/** What the member sells. Null until it was read. */
const seller = createStore<SellerData>(async () => {
  const answer = await askStore('GET', 'mine');
  return answer.ok ? { ...answer, data: shaped(SELLER, answer.data) } : answer;
});
export const mine = seller.value;
export const mineState = seller.state;

/** A guest has none. */
export async function readMine(): Promise<void> {
  if (storeList.peek().signedIn || mine.peek()) await readSeller();
}

export async function readSeller(): Promise<void> {
  await seller.read();
  const state = seller.state.peek();
  if (state.is === 'failed' && (state.status === 0 || state.status === 200)) {
    console.warn('[studio] 出した作品を読めませんでした', reasonOf(state));
  }
}

export function changeMine(fields: Partial<SellerData>): void {
  amend(seller, (value) => ({ ...value, ...fields }));
}

/** A read that is under way may be older than the change, and is done again. */
function amend<Value>(store: Store<Value>, change: (value: Value) => Value) {
  const value = store.value.peek();
  if (!value) return;
  const isReading = store.state.peek().is === 'reading';
  store.set(change(value));
  if (isReading) void store.read();
}
