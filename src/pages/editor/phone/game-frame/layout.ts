import type { GameValues } from '../../../../rules/editor/browser-games.ts';
import { asList, isKeyOf, isRecord, numberOr } from '../../../../rules/values.ts';
import type { FramedGame } from '../../sets/games/index.ts';

/**
 * Where the game and its overlays stand on the phone's picture: 540 × 960 pixels, whatever its size on the page. The site's
 * own page for it draws the same record at the same places.
 */

export const STAGE = { w: 540, h: 960 } as const;

export type Box = Readonly<{ x: number; y: number; w: number; h: number }>;

export type FrameItem = Readonly<{
  /** "game", "stick", "btn:" and a button, or an overlay's kind. */
  id: string;
  /** Which overlay page it is. */
  qs?: string;
  box: Box;
  /** It comes only with such an event. */
  when?: FrameEvent;
  /** It stays in the layout, and isn't shown. */
  hide?: true;
}>;

export type FrameEvent = Readonly<{ on: string; gift?: string }>;

export type Orientation = 'h' | 'v' | 'v43';
export type LayoutType = Readonly<{ name: string; game: Box; first: Box; second: Box; button?: Box }>;
export type GameButton = Readonly<{ id: string; label: string }>;

/** What a layout is made for. */
export interface FrameShape {
  /** What the game or picture at its centre is called. */
  name: string;
  /** At the centre stands a game, not a picture from elsewhere. */
  isGame: boolean;
  /** The first one is the game's own. A picture has none. */
  orientations: readonly Orientation[];
  buttons: readonly GameButton[];
  types: Readonly<Record<string, LayoutType>>;
  ownType: string;
  /** The overlays of a first layout, as they are on the shelf. */
  starter: readonly Pick<FrameItem, 'id' | 'qs'>[];
}

const box = (x: number, y: number, w: number, h: number): Box => ({ x, y, w, h });

const JUMP = box(409, 835, 97, 97);
const STICK = box(30, 800, 140, 140);

export const LAYOUT_TYPES: Readonly<Record<'top' | 'mid' | 'big', LayoutType>> = {
  top: {
    name: 'ゲームが上',
    game: box(0, 40, 540, 304),
    first: box(10, 380, 255, 330),
    second: box(275, 380, 255, 330),
    button: JUMP,
  },
  mid: {
    name: 'ゲームが真ん中',
    game: box(0, 330, 540, 304),
    first: box(20, 50, 500, 260),
    second: box(20, 650, 290, 110),
    button: JUMP,
  },
  big: {
    name: 'ゲーム大きめ',
    game: box(-150, 40, 840, 473),
    first: box(10, 530, 255, 220),
    second: box(275, 530, 255, 220),
    button: JUMP,
  },
};

/** A game that stands upright has its place, and keeps it. */
const FIXED: Readonly<Record<Orientation, Box | null>> = { h: null, v: box(0, 0, 540, 960), v43: box(0, 0, 540, 720) };

const GAMES: Readonly<Record<FramedGame, Pick<FrameShape, 'orientations' | 'buttons'>>> = {
  corvimesh: { orientations: ['h', 'v'], buttons: [{ id: 'jump', label: '↑' }] },
  quillhop: { orientations: ['v'], buttons: [] },
  counter: { orientations: ['h', 'v'], buttons: [] },
  zibblet: { orientations: ['h', 'v', 'v43'], buttons: [] },
};

/** Null for a game that can't be framed. */
export function shapeOfGame(id: string): FrameShape | null {
  const game = isKeyOf(GAMES, id) && GAMES[id];
  return game ? { ...game, name: 'ゲーム', isGame: true, types: LAYOUT_TYPES, ownType: 'top', starter: [] } : null;
}

/** Which overlay page an item shows. Empty for none: a stored text could lead to any page of the site. */
export const overlayQuery = ({ qs }: Pick<FrameItem, 'qs'>) => (typeof qs === 'string' && qs.startsWith('?') ? qs : '');

export const isOverlay = ({ id }: Pick<FrameItem, 'id'>) => id !== 'game' && !isButton({ id });
/** The walking stick is one, too: all of them are round. */
export const isButton = ({ id }: Pick<FrameItem, 'id'>) => id === 'stick' || id.startsWith('btn:');

export function orientationOf({ frOri }: GameValues, { orientations }: FrameShape): Orientation {
  const [own = 'h'] = orientations;
  return orientations.length > 1 ? (orientations.find((one) => one === frOri) ?? own) : own;
}

/** Null: the game can be moved. */
export function fixedPlace(values: GameValues, shape: FrameShape): Box | null {
  return FIXED[orientationOf(values, shape)];
}

export function typeNameOf({ frType }: GameValues, { types, ownType }: FrameShape): string {
  return isKeyOf(types, frType) ? frType : ownType;
}

function typeOf(values: GameValues, shape: FrameShape): LayoutType {
  return shape.types[typeNameOf(values, shape)] ?? LAYOUT_TYPES.top;
}

/** Where the game stands until it is moved. */
export function gamePlace(values: GameValues, shape: FrameShape): Box {
  return fixedPlace(values, shape) ?? typeOf(values, shape).game;
}

/**
 * The stored layout, as far as it can be drawn, or a first one. What a newer version put into an item stays there.
 */
export function itemsOf(values: GameValues, shape: FrameShape): readonly FrameItem[] {
  const stored = asList(values.frItems).flatMap((item) => {
    const drawn = drawable(item);
    // The overlays around a game whose place can't be read are still good.
    return drawn.length === 0 && isRecord(item) && item.id === 'game'
      ? drawable({ ...item, box: gamePlace(values, shape) })
      : drawn;
  });
  if (!stored.some(({ id }) => id === 'game')) return newLayout(values, shape, shape.starter);
  const fixed = fixedPlace(values, shape);
  const first = new Set<string>();
  return stored
    .filter(({ id }) => !first.has(id) && first.add(id))
    .map((item) => (fixed && item.id === 'game' && !isSameBox(item.box, fixed) ? { ...item, box: fixed } : item));
}

function drawable(item: unknown): FrameItem[] {
  if (!isRecord(item) || typeof item.id !== 'string' || !item.id || !isRecord(item.box)) return [];
  const [x, y, w, h] = ['x', 'y', 'w', 'h'].map((side) => numberOr((item.box as Record<string, unknown>)[side], null));
  if (x == null || y == null || !w || !h || w < 0 || h < 0) return [];
  return [{ ...item, id: item.id, box: { x, y, w, h } } as FrameItem];
}

/** As it is saved: behind what stands in the layout now is kept what only a newer version can draw. */
export function storedItems({ frItems }: GameValues, items: readonly FrameItem[]): readonly object[] {
  const isKnown = ({ id }: Readonly<Record<string, unknown>>) => items.some((item) => item.id === id);
  const unknown = asList(frItems).filter(isRecord);
  return [...items, ...unknown.filter((item) => drawable(item).length === 0 && !isKnown(item))];
}

export function isSameBox(one: Box, other: Box): boolean {
  return one.x === other.x && one.y === other.y && one.w === other.w && one.h === other.h;
}

/** From the back to the front: the game, the overlays in their order, the buttons. */
export function newLayout(
  values: GameValues,
  shape: FrameShape,
  overlays: readonly Pick<FrameItem, 'id' | 'qs'>[],
): readonly FrameItem[] {
  const { first, second, button } = typeOf(values, shape);
  const places = [first, second];
  return [
    { id: 'game', box: gamePlace(values, shape) },
    ...overlays.map(({ id, qs }, at) => ({
      id,
      ...(qs !== undefined && { qs }),
      // The others step up to the right from the lower corner.
      box: places[at] ?? box(20 + 20 * (at - 2), 760 - 20 * (at - 2), 220, 120),
    })),
    ...(button ? shape.buttons : []).map(({ id }, at) => ({
      id: `btn:${id}`,
      box: { ...(button as Box), y: (button as Box).y - at * ((button as Box).h + 10) },
    })),
    ...(shape.isGame ? [{ id: 'stick', box: STICK }] : []),
  ];
}

/** The stick is there only when the streamer walks with it. */
export function shownItems(items: readonly FrameItem[], { frCtl }: GameValues): readonly FrameItem[] {
  return frCtl === 'stick' ? items : items.filter(({ id }) => id !== 'stick');
}

const SMALLEST_IN_SIGHT = 40;
const clamp = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max);

/** As the stage allows it: each kind has its sizes, and some of it always stays on the stage. */
export function allowedBox({ id }: Pick<FrameItem, 'id'>, wanted: Box, values: GameValues, shape: FrameShape): Box {
  const fixed = id === 'game' ? fixedPlace(values, shape) : null;
  if (fixed) return fixed;
  const size = allowedSize(id, wanted, shape);
  const [w, h] = [Math.round(size.w), Math.round(size.h)];
  return {
    x: Math.round(clamp(wanted.x, SMALLEST_IN_SIGHT - w, STAGE.w - SMALLEST_IN_SIGHT)),
    y: Math.round(clamp(wanted.y, SMALLEST_IN_SIGHT - h, STAGE.h - SMALLEST_IN_SIGHT)),
    w,
    h,
  };
}

function allowedSize(id: string, { w, h }: Box, { isGame }: FrameShape): Pick<Box, 'w' | 'h'> {
  if (isButton({ id })) return { w: clamp(w, 70, 240), h: clamp(w, 70, 240) };
  if (id !== 'game') return { w: clamp(w, 80, 1080), h: clamp(h, 50, 1920) };
  if (!isGame) return { w: clamp(w, 135, 1080), h: clamp(h, 135, 1920) };
  const width = clamp(w, 270, 900);
  return { w: width, h: (width * 9) / 16 };
}

/** In the stage's own pixels: the stage is scaled as a whole. */
export function placeOf({ x, y, w, h }: Box) {
  return { left: `${x}px`, top: `${y}px`, width: `${w}px`, height: `${h}px` };
}

/** Order is a matter of levels: an overlay that is moved in the page loads again. */
export function layerOf(items: readonly FrameItem[], item: FrameItem) {
  return { zIndex: 10 + Math.max(0, items.indexOf(item)), visibility: item.hide ? 'hidden' : 'visible' } as const;
}
