/*
 * Shows a number that is kept at the other end of `line`. A press only emits `counter:press`; the
 * display changes when `counter:number` arrives. `game:state` replaces the settings that keys and
 * mouse buttons are checked against, and `game:effect` tells who moved the number.
 */
import type { CounterNumber } from '../../../src/rules/editor/browser-games.ts';
import { add, type GameState, line, type PlayedEffect, page, settingOf } from './page.ts';

/** A large number: the streamer presses it down, and the viewers' gifts push it up again. */

const MOUSE = ['MouseLeft', 'MouseMiddle', 'MouseRight', 'MouseBack', 'MouseForward'];

Object.assign(document.body.style, {
  margin: '0',
  height: '100vh',
  display: 'grid',
  placeContent: 'center',
  textAlign: 'center',
  background: '#10262b',
  color: '#fff',
  font: '700 4vw/1.2 sans-serif',
  userSelect: 'none',
});
const number = add(document.body, 'output', { fontSize: '24vw', fontVariantNumeric: 'tabular-nums' }, '…');
const news = add(document.body, 'p', { margin: '0', minHeight: '1.2em' });
/**
 * Lets a key be checked before the first `game:state` has come.
 */
let state: GameState = { settings: {}, rules: [] };

function press() {
  if (!page.isPreview) line.emit('counter:press');
}
const isKey = (code: string | undefined) => (settingOf(state, 'keys') as readonly unknown[]).includes(code);

if (page.isPressPage) {
  addEventListener('pointerdown', press);
} else {
  // `repeat` is true while a key is held down, so holding it counts once.
  addEventListener('keydown', ({ code, repeat }) => !repeat && isKey(code) && press());
  // The button's number is the index into `MOUSE`: 2 is 'MouseRight'.
  addEventListener('mousedown', ({ button }) => isKey(MOUSE[button]) && press());
}

line.on('game:state', (told: GameState) => {
  state = told;
  number.style.color = String(settingOf(state, 'colour'));
});
line.on('counter:number', ({ value }: CounterNumber) => {
  number.textContent = value.toLocaleString('en-US');
});
line.on('game:effect', ({ pick, who }: PlayedEffect) => {
  news.textContent = `${who} が${pick === 'minus' ? '減らした' : '増やした'}！`;
});
