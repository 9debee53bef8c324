import { io } from 'socket.io-client';
import type { GameDeclaration, GameRule, GameValues, StoredRule } from '../../../src/rules/editor/browser-games.ts';

/** What the member site writes into a game's page. */
export interface GamePage {
  game: string;
  declaration: GameDeclaration;
  /** Empty for a visitor's own game, which gets no gifts. */
  token: string;
  isPc: boolean;
  isPreview: boolean;
  isPressPage: boolean;
}

export interface GameState {
  settings: GameValues;
  rules: readonly GameRule[];
}

/** What a viewer has set off. */
export interface PlayedEffect {
  pick: string;
  sound?: StoredRule['sound'] | null;
  amount: number;
  who: string;
}

export const page = (window as unknown as { __GAME: GamePage }).__GAME;

export const line = io({
  query: { overlay: 'game', game: page.game, token: page.token, look: page.isPc ? 'pc' : 'phone' },
});

line.on('game:effect', ({ sound }: PlayedEffect) => {
  // On the streamer's computer the program plays it.
  if (!sound || page.isPc) return;
  const player = new Audio(sound.url);
  player.volume = sound.volume / 100;
  // A browser keeps a page silent that nobody has touched yet.
  player.play().catch(() => {});
});

export function settingOf({ settings }: GameState, key: string): unknown {
  return settings[key] ?? page.declaration.settings?.find(({ k }) => k === key)?.def;
}

export function add<Name extends keyof HTMLElementTagNameMap>(
  parent: Element,
  name: Name,
  style: Partial<CSSStyleDeclaration>,
  text = '',
): HTMLElementTagNameMap[Name] {
  const element = document.createElement(name);
  Object.assign(element.style, style);
  element.textContent = text;
  parent.append(element);
  return element;
}
