/*
 * Draws the game and its overlays as iframes, and the game's buttons, on a stage of fixed size
 * that is scaled to the window. show compares the wanted items with drawn and adds, moves or
 * removes elements; it runs once with the values in the page and again whenever the line sends new
 * ones. Items with a condition stay hidden until a card:event fits them, and called holds the
 * timers that hide them again.
 */
import { io } from 'socket.io-client';
import {
  type FrameEvent,
  type FrameItem,
  type FrameShape,
  isButton,
  isOverlay,
  itemsOf,
  layerOf,
  overlayQuery,
  placeOf,
  STAGE,
  shapeOfGame,
  shownItems,
} from '../../../src/pages/editor/phone/game-frame/layout.ts';
import { MOST_OVERLAYS } from '../../../src/pages/editor/phone/game-frame/pile.ts';
import type { GameValues } from '../../../src/rules/editor/browser-games.ts';

/** What a phone streams: a game, and overlays around it, as they were placed in the editor. */

/** What the member site writes into the page. */
export interface FramePage {
  game: string;
  set: string;
  token: string;
  values: GameValues;
}

/** What a viewer has done, as the overlays hear it. */
interface ViewerEvent {
  is: string;
  name?: string;
}

const SHOWN_MS = 8000;
const GIFTS: Readonly<Record<string, string>> = { rose: 'Rose', donut: 'Doughnut' };

const { game, set, token, values } = (window as unknown as { __FRAME: FramePage }).__FRAME;
const shape = shapeOfGame(game) as FrameShape;

const root = document.documentElement;
Object.assign(root.style, { height: '100%', overflow: 'hidden', background: '#000' });
const picture = document.body.appendChild(document.createElement('main'));
Object.assign(picture.style, {
  position: 'absolute',
  inset: '0 auto auto 0',
  width: `${STAGE.w}px`,
  height: `${STAGE.h}px`,
  transformOrigin: '0 0',
  overflow: 'hidden',
});
/** The window's own width grows with what sticks out of it. */
const fitPicture = () => {
  // The smaller ratio wins, so that the whole stage fits: 0.5 across and 0.4 down give 0.4. What
  // is left over across is shared between both sides, while the picture stays at the top.
  const scale = Math.min(root.clientWidth / STAGE.w, root.clientHeight / STAGE.h);
  picture.style.scale = String(scale);
  picture.style.left = `${(root.clientWidth - STAGE.w * scale) / 2}px`;
};
addEventListener('resize', fitPicture);
fitPicture();

const drawn = new Map<string, HTMLElement>();
let shown: readonly FrameItem[] = [];
/** Overlays that an event has brought, until they go again. */
const called = new Map<string, ReturnType<typeof setTimeout>>();

function show(stored: GameValues) {
  const items = itemsOf(stored, shape);
  // Overlays without a query are dropped before the cut, so they take up no place among the
  // permitted number.
  const overlays = items.filter((item) => isOverlay(item) && overlayQuery(item)).slice(0, MOST_OVERLAYS);
  shown = shownItems(items, stored).filter((item) => !isOverlay(item) || overlays.includes(item));
  for (const [id, element] of drawn) {
    if (shown.some((item) => item.id === id)) continue;
    element.remove();
    drawn.delete(id);
  }
  for (const item of shown) {
    // An item that stays keeps its element, so new values move a running game without loading its
    // page again.
    const element = drawn.get(item.id) ?? picture.appendChild(make(item));
    drawn.set(item.id, element);
    Object.assign(element.style, placeOf(item.box), layerOf(items, item));
    // An overlay that an event has just brought is in called and stays visible when new values
    // arrive.
    if (item.when && !called.has(item.id)) element.style.visibility = 'hidden';
  }
}
show(values);

function make({ id, qs }: FrameItem): HTMLElement {
  const element = document.createElement(isButton({ id }) ? 'button' : 'iframe');
  element.dataset.id = id;
  Object.assign(element.style, { position: 'absolute', boxSizing: 'border-box', border: '0', margin: '0' });
  if (element instanceof HTMLIFrameElement) {
    element.src = id === 'game' ? `/${game}/?token=${token}` : `/o/${token}${qs}`;
    element.title = id;
    // Touches go through an overlay to the game beneath.
    if (id !== 'game') element.style.pointerEvents = 'none';
  } else {
    element.textContent = shape.buttons.find((button) => `btn:${button.id}` === id)?.label ?? '';
    Object.assign(element.style, {
      borderRadius: '50%',
      background: '#0008',
      border: '3px solid #fff8',
      color: '#fff',
      fontSize: '36px',
    });
  }
  return element;
}

/**
 * A condition on gifts without a gift fits any gift. Otherwise the editor's id is turned into the
 * name that the event carries: 'rose' fits only 'Rose'.
 */
const isMeant = ({ on, gift }: FrameEvent, { is, name }: ViewerEvent) =>
  on === is && (on !== 'gift' || !gift || GIFTS[gift] === name);

const line = io({ query: { overlay: token, card: 'frame', frame: `${set}/${game}` } });
line.on('frame:values', show);
line.on('card:event', (event: ViewerEvent) => {
  for (const { id, when, hide } of shown) {
    const element = drawn.get(id);
    if (!when || hide || !element || !isMeant(when, event)) continue;
    element.style.visibility = 'visible';
    // A second event while the overlay shows starts its eight seconds anew.
    clearTimeout(called.get(id));
    const end = () => {
      called.delete(id);
      element.style.visibility = 'hidden';
    };
    called.set(id, setTimeout(end, SHOWN_MS));
  }
});
