import { shapeOfGame } from '../../../src/pages/editor/phone/game-frame/layout.ts';
import type { GiftListHandle, GiftListScript } from '../../../src/pages/editor/sets/game-settings/gift-list-script.ts';
import { add, type GameState, line, type PlayedEffect, page, settingOf } from './page.ts';

/** A small game: a hero walks through a landscape, and each effect moves them on or throws them back. */

const HEROES: Readonly<Record<string, string>> = { quillhop: '🐻', corvimesh: '⛏️', zibblet: '🐍' };
const STEP = 60;

const { declaration, game } = page;
const size = { w: 540, h: 960, ...declaration.screen };
let { w, h } = size;
Object.assign(document.body.style, { margin: '0', height: '100vh', background: '#111', overflow: 'hidden' });
const screen = add(document.body, 'main', {
  position: 'absolute',
  width: `${w}px`,
  height: `${h}px`,
  transformOrigin: '0 0',
  overflow: 'hidden',
  color: '#fff',
  font: '700 28px/1.3 sans-serif',
  background: `url(/${game}/preview.png) 0 0 / cover`,
});
/** One that can stand both ways fills whatever it is shown in. */
const isTurning = (shapeOfGame(game)?.orientations.length ?? 1) > 1;
/**
 * Runs on each resize and once at the start, as the screen has no place or scale before.
 */
const fitScreen = () => {
  // On a phone the window's own width grows with what sticks out of it.
  const { clientWidth, clientHeight } = document.documentElement;
  if (isTurning) {
    // Keeps the area and takes on the window's proportions. 540 by 960 in a window of 1920 by 1080
    // becomes 960 by 540, which then fills it at scale 2.
    w = Math.sqrt((size.w * size.h * clientWidth) / clientHeight);
    h = (size.w * size.h) / w;
    Object.assign(screen.style, { width: `${w}px`, height: `${h}px` });
  }
  // The smaller ratio wins, so nothing is cut off. A fixed 540 by 960 in 1920 by 1080 gets 1.125
  // and is centred with 656.25 px on its left.
  const scale = Math.min(clientWidth / w, clientHeight / h);
  screen.style.scale = String(scale);
  screen.style.left = `${(clientWidth - w * scale) / 2}px`;
};
addEventListener('resize', fitScreen);
fitScreen();

const title = add(screen, 'h1', { margin: '24px', fontSize: '32px', textShadow: '0 2px 6px #000' });
const news = add(screen, 'p', { margin: '0 24px', textShadow: '0 2px 6px #000' });
news.setAttribute('role', 'status');
const hero = add(
  screen,
  'div',
  { position: 'absolute', top: '45%', left: '0', fontSize: '96px', transition: 'translate 300ms' },
  HEROES[game] ?? '🎮',
);
hero.dataset.hero = game;

let way = 0;
function go(steps: number) {
  way += steps;
  hero.dataset.way = String(way);
  // The remainder is taken twice because it is negative for a negative `way`. With `w` at 540 the
  // hero has 444 px to walk: `way` 1 gives 60, 8 wraps round to 36, and -1 gives 384.
  hero.style.translate = `${(((way * STEP) % (w - 96)) + (w - 96)) % (w - 96)}px`;
}
go(1);

let state: GameState = { settings: {}, rules: [] };
let list: GiftListHandle | undefined;
const { GiftList } = window as { GiftList?: GiftListScript };

function show() {
  title.textContent = String(settingOf(state, 'title') ?? declaration.name);
  hero.style.color = String(settingOf(state, 'colour') ?? '');
  if (!declaration.giftList) return;
  const { effects = [], groups = [] } = declaration;
  const input = { rules: state.rules, effects, groups, settings: { ...declaration.giftListDef, ...state.settings } };
  // The list is mounted once and then updated in place. Without the `GiftList` script `list` stays
  // undefined and the game runs on without one.
  if (list) GiftList?.update(list, input);
  else list = GiftList?.mount(screen, input);
}
show();

// The parameter `news` hides the paragraph of the same name here.
line.on('game:state', (news: GameState) => {
  state = news;
  show();
});
line.on('game:effect', ({ pick, amount, who }: PlayedEffect) => {
  const effect = declaration.effects?.find(({ k }) => k === pick);
  // The second declared group counts as against the hero, so an amount of 3 from it means three
  // steps back. An unknown `pick` moves forward and is shown by its key.
  const isAgainst = effect?.kind === (declaration.groups?.[1]?.k ?? 'sabotage');
  go(isAgainst ? -amount : amount);
  news.textContent = `${who}：${effect?.emoji ?? ''}${effect?.label ?? pick} ×${amount}`;
});
