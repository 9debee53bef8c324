/*
 * Plays the effects that the site's line announces, as sounds and as boxes on the page's canvas.
 * take decides how many plays an announcement brings: overlapping ones start at once, the others
 * go through waiting, from which playNext lets one per effect run. play starts the items at their
 * times, show builds their boxes and removes them, and run waits for a medium to end. Messages
 * from the surrounding editor move boxes and switch the sound while all this goes on.
 */
import type { Socket } from 'socket.io-client';
import type { Frame, StoredItem } from '../../../src/pages/editor/overlay/effects/records/effect.ts';
import type { EffectPayload } from '../../../src/rules/matching/effects.ts';
import { asRecord } from '../../../src/rules/values.ts';

/** Plays screen effects over and behind the parts of the member site's my-screen page. */

declare global {
  interface Window {
    /** For the page: with the line on which the site says what to play. */
    playEffects(line: Socket): void;
  }
}

type Play = Omit<EffectPayload, 'items'> & { items: readonly StoredItem[] };

const FULL: Frame = { x: 0, y: 0, w: 100, h: 100 };
/** Takes the green out. */
const GREEN = `<svg width="0" height="0" style="position:absolute"><filter id="green" color-interpolation-filters="sRGB">
  <feColorMatrix values="1 0 0 0 0  0 .9 0 0 0  0 0 1 0 0  2 -2.6 2 0 1.1"/></filter></svg>`;

/** Those that play now, by effect and place: the editor may move them. */
const boxes = new Map<string, Set<HTMLElement>>();
/**
 * Running plays by effect id. An entry falls back to 0 and stays in the map.
 */
const playing = new Map<number, number>();
let waiting: Play[] = [];
let hasSound = true;

const canvas = () => document.querySelector('.msed-canvas') ?? document.body;
const sleep = (seconds: number) => new Promise((resolve) => setTimeout(resolve, seconds * 1000));

window.playEffects = (line) => {
  document.body.insertAdjacentHTML('beforeend', GREEN);
  line.on('overlay:effect', take);
  // Empties only the queue; what is on screen plays to its end.
  line.on('overlay:effects-clear', () => {
    waiting = [];
  });
};

function take(effect: Play) {
  const { id, times, busy, max } = effect;
  // Counts running and waiting plays together, afresh at each turn of the loop. With times 5, max
  // 3 and one play running, two more are added. A max of 0 sets no limit.
  const countOf = () => (playing.get(id) ?? 0) + waiting.filter((one) => one.id === id).length;
  if (busy === 'ignore' && countOf() > 0) return;
  for (let count = 0; count < times && (max === 0 || countOf() < max); count++) {
    if (busy === 'overlap') void play(effect);
    else waiting.push(effect);
  }
  playNext(id);
}

function playNext(id: number) {
  const next = waiting.find((effect) => effect.id === id);
  // An effect that does not overlap runs once at a time, but different effects do not wait for
  // each other.
  if (!next || playing.get(id)) return;
  waiting.splice(waiting.indexOf(next), 1);
  void play(next);
}

async function play(effect: Play) {
  const { id, items } = effect;
  count(id, 1);
  let start = 0;
  await Promise.allSettled(
    items.map(async (item, place) => {
      // The callbacks run in order up to their first await, so each item sees the sum of the waits
      // before it. For a video, a wait of 2 and a sound, the video starts at 0 and the sound at 2
      // seconds, whether or not the video has ended.
      if (item.kind === 'wait') start += item.seconds ?? 1;
      else await sleep(start).then(() => show(effect, item, place));
    }),
  );
  // Reached even if an item has failed, as allSettled does not reject. The count must fall before
  // playNext, which would otherwise find the effect still running.
  count(id, -1);
  playNext(id);
}

function count(id: number, change: number) {
  playing.set(id, (playing.get(id) ?? 0) + change);
  const all = [...playing.values()].reduce((sum, one) => sum + one, 0);
  if (parent !== window) parent.postMessage({ type: 'qvr-fx-bd', op: 'active', n: all }, '*');
}

async function show(effect: Play, item: StoredItem, place: number) {
  const { kind, url = '', urls = [], seconds = 3, volume = 100, rect = FULL, caption = '' } = item;
  if (kind === 'sound') return run(new Audio(url), volume);
  const box = document.createElement('div');
  // Upper effects and upper items are in front.
  const depth = 1000 - effect.rank * 20 - place;
  // Rank 2 and place 1 give 1000 - 40 - 1 = 959, or -1041 for the back layer, which puts the box
  // behind the page's parts.
  Object.assign(box.style, { position: 'absolute', zIndex: item.layer === 'back' ? depth - 2000 : depth });
  put(box, rect);
  // The editor names a box by the same effect id and place when it moves one. Overlapping plays
  // share a key, hence a set of boxes.
  const key = `${effect.id}/${place}`;
  boxes.set(key, (boxes.get(key) ?? new Set()).add(box));
  canvas().append(box);
  const medium = document.createElement(kind === 'image' ? 'img' : 'video');
  Object.assign(medium.style, { width: '100%', height: '100%', objectFit: 'fill' });
  if (item.bg === 'green') medium.style.filter = 'url(#green)';
  box.append(medium);
  if (caption) box.append(captionOf(effect, caption));
  if (medium instanceof HTMLVideoElement) {
    // One clip at random; an empty list gives undefined, which the loop passes over, as it does a
    // lacking intro or outro.
    const clip = urls[Math.floor(Math.random() * urls.length)];
    for (const part of [item.introUrl, clip, item.outroUrl]) {
      if (!part) continue;
      medium.src = part;
      await run(medium, volume);
    }
  } else {
    medium.src = url;
    await sleep(seconds);
  }
  box.remove();
  boxes.get(key)?.delete(box);
}

function put(box: HTMLElement, { x, y, w, h }: Frame) {
  Object.assign(box.style, { left: `${x}%`, top: `${y}%`, width: `${w}%`, height: `${h}%` });
}

function captionOf({ vars }: Play, text: string): HTMLElement {
  const caption = document.createElement('p');
  caption.textContent = text.replace(/\{(name|gift|count|coins)\}/g, (_, name: keyof typeof vars) =>
    String(vars[name]),
  );
  Object.assign(caption.style, {
    position: 'absolute',
    inset: 'auto 4% 8%',
    margin: '0',
    textAlign: 'center',
    font: '800 64px sans-serif',
    color: '#fff',
    webkitTextStroke: '10px #1a1917',
    paintOrder: 'stroke fill',
  });
  return caption;
}

/** Until it has ended. */
async function run(medium: HTMLMediaElement, volume: number) {
  medium.volume = volume / 100;
  medium.muted = !hasSound;
  // The handlers are in place before play is called, so that an early end is not missed.
  const ended = new Promise((resolve) => {
    medium.onended = resolve;
    medium.onerror = resolve;
  });
  await medium.play().catch(() => {
    // A browser may refuse sound until something was pressed.
    medium.muted = true;
    return medium.play();
  });
  await ended;
}

addEventListener('message', ({ data }) => {
  const message = asRecord(data);
  if (message.type === 'qvr-preview-sound') hasSound = message.on !== false;
  if (message.type !== 'qvr-fx-ed') return;
  if (message.op === 'parts') document.body.classList.toggle('without-parts', message.hide === true);
  if (message.op === 'move') {
    for (const box of boxes.get(`${message.id}/${message.i}`) ?? []) put(box, message.r as Frame);
  }
});
