import type {
  EffectGroup,
  GameEffect,
  GameField,
  GameRule,
  GameValues,
} from '../../../../rules/editor/browser-games.ts';
import { siteScript } from '../../boot.ts';

/** The member site's gift list: a script that its games load, and the editor for its previews. */
export interface GiftListScript {
  SETTINGS?: readonly GameField[];
  toItems?(input: Pick<GiftListInput, 'rules' | 'effects'>): readonly unknown[];
  mount(stage: Element, input: GiftListInput): GiftListHandle;
  update(handle: GiftListHandle, input: GiftListInput): void;
}

export interface GiftListHandle {
  /** What it has drawn. */
  el: Element;
}

export type GiftListInput = Readonly<{
  rules: readonly GameRule[];
  effects: readonly GameEffect[];
  groups: readonly EffectGroup[];
  settings: GameValues;
}>;

/** What the member site's scripts leave on the window. */
const site = globalThis as { GiftList?: GiftListScript; FontCore?: unknown };

let fonts: Promise<void> | null = null;
let loading: Promise<GiftListScript | null> | null = null;

/** The site's own gift list, as its games draw it. Null when it can't be had; the next one who needs it tries again. */
export async function loadGiftList(): Promise<GiftListScript | null> {
  if (site.GiftList) return site.GiftList;
  loading ??= load().finally(() => {
    loading = null;
  });
  return loading;
}

async function load(): Promise<GiftListScript | null> {
  // The list reads them once, when it loads. Without them it only has no fonts to choose from.
  fonts ??= site.FontCore ? Promise.resolve() : addScript('font-core');
  await fonts;
  await addScript('gift-list-core');
  return site.GiftList ?? null;
}

/** Ends when it is there, or can't be had. */
function addScript(name: string): Promise<void> {
  return new Promise((resolve) => {
    const script = document.createElement('script');
    script.src = siteScript(`${name}.js`);
    script.onload = () => resolve();
    script.onerror = () => resolve();
    document.head.append(script);
  });
}
