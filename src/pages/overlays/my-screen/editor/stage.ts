import { type Box, type Ground, moveBox, resizeBox, touchedLines } from '../arrange.ts';
import { createKept, make } from '../make.ts';

/** What the hand can take hold of, above a picture that it never touches itself. */
export interface StageFrame {
  key: string;
  name: string;
  /** In percent, as it is seen. */
  box: Box;
  /** "seen": only its outline and its name are there. "named": a press on its name chooses it. */
  use: 'free' | 'locked' | 'named' | 'seen';
  /** Its outline and name stay in view, in this colour. */
  color?: string | undefined;
  keepsShape: boolean;
  isWall: boolean;
  /** A faint picture of what will be there. */
  sample?: { kind: 'image' | 'video'; src: string } | null | undefined;
}

export interface Stage {
  element: HTMLElement;
  /** From back to front. One that is in the hand stays there. */
  draw(frames: readonly StageFrame[], selected: string | null): void;
}

interface Options {
  /** Null: the ground was pressed. */
  onSelect(key: string | null): void;
  /** While the hand moves. */
  onMove(key: string, box: Box): void;
  /** The hand has let go. Only what has changed. */
  onDrop(key: string, change: Partial<Box>): void;
}

/** A hand that presses shakes a little. */
const STILL_PX = 3;

/** How high a name is. */
const NAME_PX = 20;

interface Hand {
  frame: StageFrame;
  isResizing: boolean;
  startX: number;
  startY: number;
  box: Box | null;
}

function isNamed({ color, use }: StageFrame): boolean {
  return color !== undefined || use === 'seen';
}

export function createStage({ onSelect, onMove, onDrop }: Options): Stage {
  const covers = make('div', { className: 'msed-covers' });
  const lines = make('div', { className: 'msed-lines' });
  const handle = make('div', { className: 'msed-handle' });
  const element = make('div', { className: 'msed-stage' }, covers, lines, handle);
  const kept = createKept(covers, createCover);
  let frames: readonly StageFrame[] = [];
  let selected: string | null = null;
  let hand: Hand | null = null;

  function createCover(key: string): HTMLElement {
    const name = make('button', { type: 'button', className: 'msed-name', tabIndex: -1 });
    name.addEventListener('click', () => onSelect(key));
    const cover = make('div', { className: 'msed-cover' }, name);
    cover.addEventListener('pointerdown', (event) => take(event, key, false));
    return cover;
  }
  handle.addEventListener('pointerdown', (event) => take(event, selected, true));
  element.addEventListener('pointerdown', ({ target }) => {
    if (target === element || target === covers) onSelect(null);
  });

  function take(event: PointerEvent, key: string | null, isResizing: boolean) {
    const frame = frames.find((one) => one.key === key);
    if (event.button !== 0 || !frame || hand) return;
    onSelect(frame.key);
    if (frame.use !== 'free') return;
    hand = { frame, isResizing, startX: event.clientX, startY: event.clientY, box: null };
    element.setPointerCapture(event.pointerId);
  }

  element.addEventListener('pointermove', ({ clientX, clientY }) => {
    if (!hand) return;
    const { frame, startX, startY } = hand;
    if (!hand.box && Math.hypot(clientX - startX, clientY - startY) < STILL_PX) return;
    const { width, height } = element.getBoundingClientRect();
    const way = { x: ((clientX - startX) / width) * 100, y: ((clientY - startY) / height) * 100 };
    const others = frames.filter(({ key }) => key !== frame.key).map(({ box }) => box);
    const ground: Ground = { width, height, others, isWall: frame.isWall };
    hand.box = hand.isResizing ? resizeBox(frame.box, way, frame.keepsShape, ground) : moveBox(frame.box, way, ground);
    onMove(frame.key, hand.box);
    showLines(touchedLines(hand.box, others));
  });

  // However it ends: also when the browser takes the pointer away.
  element.addEventListener('lostpointercapture', () => {
    const { frame, box } = hand ?? {};
    hand = null;
    lines.replaceChildren();
    if (!frame || !box) return;
    const change = Object.entries(box).filter(([side, value]) => value !== frame.box[side as keyof Box]);
    onDrop(frame.key, Object.fromEntries(change));
  });

  function showLines({ x, y }: ReturnType<typeof touchedLines>) {
    lines.replaceChildren(
      ...[...x.map((at) => ['left', at] as const), ...y.map((at) => ['top', at] as const)].map(([side, at]) => {
        const line = make('i', { className: `msed-line-${side}` });
        line.style[side] = `${at}%`;
        return line;
      }),
    );
  }

  function showSample(cover: HTMLElement, { sample }: StageFrame) {
    const shown = cover.querySelector<HTMLImageElement | HTMLVideoElement>('.msed-sample');
    if ((shown?.getAttribute('src') ?? '') === (sample?.src ?? '')) return;
    shown?.remove();
    if (!sample) return;
    const { kind, src } = sample;
    const look = { className: 'msed-sample', src };
    cover.prepend(kind === 'image' ? make('img', { ...look, alt: '' }) : make('video', { ...look, muted: true }));
  }

  /** Only what can't be taken hold of: its own first line is to be seen. Inside where there is no room around it. */
  function placeOfName({ use, box }: StageFrame): 'above' | 'below' | 'inside' {
    const hasRoom = (percent: number) => (percent / 100) * element.clientHeight >= NAME_PX;
    if (use !== 'seen') return 'inside';
    return hasRoom(box.y) ? 'above' : hasRoom(100 - box.y - box.h) ? 'below' : 'inside';
  }

  /** Of names that would lie on each other the frontmost is shown, or that of the selected frame. */
  function isNameCovered(frame: StageFrame, index: number): boolean {
    const start = startOfName(frame);
    return frames.some((other, place) => {
      const isFirst = frame.key === selected || (other.key !== selected && place <= index);
      if (isFirst || !isNamed(other)) return false;
      const { x, y } = startOfName(other);
      return Math.abs(x - start.x) < NAME_PX && Math.abs(y - start.y) < NAME_PX;
    });
  }

  function startOfName(frame: StageFrame) {
    const { x, y, h } = frame.box;
    const place = placeOfName(frame);
    const top = ((place === 'below' ? y + h : y) / 100) * element.clientHeight;
    return { x: (x / 100) * element.clientWidth, y: place === 'above' ? top - NAME_PX : top };
  }

  function place(element: HTMLElement, { x, y, w, h }: Box) {
    Object.assign(element.style, { left: `${x}%`, top: `${y}%`, width: `${w}%`, height: `${h}%` });
  }

  return {
    element,
    draw(newFrames, newSelected) {
      frames = newFrames;
      selected = newSelected;
      const shown = kept.keep(frames.map(({ key }) => key));
      frames.forEach((frame, index) => {
        const cover = shown[index] as HTMLElement;
        place(cover, frame.box);
        cover.style.zIndex = String(index);
        cover.style.setProperty('--colour', frame.color ?? '');
        cover.dataset.use = frame.use;
        cover.dataset.named = String(isNamed(frame));
        cover.dataset.selected = String(frame.key === selected);
        cover.dataset.name = isNameCovered(frame, index) ? 'covered' : placeOfName(frame);
        const name = cover.querySelector('button') as HTMLButtonElement;
        if (name.textContent !== frame.name) name.textContent = frame.name;
        showSample(cover, frame);
      });
      const grabbed = frames.find(({ key, use }) => key === selected && use === 'free');
      handle.hidden = !grabbed;
      if (!grabbed) return;
      const { x, y, w, h } = grabbed.box;
      // In view also where the corner isn't. Of a small frame it leaves enough to move it by.
      const along = (corner: number, side: number) => {
        const inside = `min(16px, ${side * 0.4}%)`;
        return [`calc(clamp(8px, ${corner}%, 100% - 8px) - ${inside})`, `calc(16px + ${inside})`] as const;
      };
      const [[left, width], [top, height]] = [along(x + w, w), along(y + h, h)];
      Object.assign(handle.style, { left, top, width, height });
    },
  };
}
