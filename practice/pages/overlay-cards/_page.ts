/*
 * Runs one overlay: it picks a drawing for the card's kind, gives it the settings and passes it
 * events from the line. A live overlay takes its settings and events from the site. A preview
 * takes settings and switches from the editor's messages, and makes up sample events until a test
 * turns it to test mode. Both feed the drawing through look and take, so a drawing need not know
 * where an event came from.
 */
import { io } from 'socket.io-client';
import type { CardValues } from '../../../src/rules/overlay/card-definition.ts';
import { ovById } from '../../../src/rules/overlay/catalogue/shelves.ts';
import { ovTriggers } from '../../../src/rules/overlay/catalogue/sites.ts';
import { createSamplePeople } from '../../../src/rules/overlay/sample-people.ts';
import { platformOf } from '../../../src/rules/platforms.ts';
import { asRecord } from '../../../src/rules/values.ts';
import { draw } from './drawings/draw.ts';
import { flow } from './drawings/flow.ts';
import { people } from './drawings/people.ts';
import { standing } from './drawings/standing.ts';
import { vessel } from './drawings/vessel.ts';
import { type CardPage, type CreateDrawing, make, type StageEvent } from './stage.ts';

/** One of the member site's overlays, on stream or framed by the editor. */

declare global {
  interface Window {
    __CARD?: CardPage;
    // The editor's, around a preview.
    __qvrPvSoundOn?(): unknown;
    __qvrPvMode?(report: { win: Window; mode: 'test' | 'sample' }): void;
    __qvrPvPlat?(kind: string): unknown;
  }
}

const DRAWINGS: readonly [CreateDrawing, kinds: RegExp][] = [
  [vessel, /^(goal-.*|jar|pile|kit-xmas-tree|kit-like-pet)$/],
  [people, /^(kit-coin-podium|kit-top-gift|kit-throne|attendance|gallery|kit-auction)$/],
  [flow, /^(comment-flow|kit-tinanago)$/],
  [draw, /^(roulette-wheel|kit-gacha|kit-omikuji.*|kit-garagara|kit-fukubukuro|kit-chinchiro)$/],
];
const SAMPLE_EVERY_MS = 2500;
const COMMENTS = ['こんばんは！', '草', 'ナイス！', '8888', 'かわいい', '!おみくじ', 'がんばれー'];

const card = window.__CARD as CardPage;
const { kind, isPreview } = card;
const fields = window.OverlayRuntime?.definitionOf(kind)?.settings ?? [];
const defaults = Object.fromEntries(fields.map(({ k, def }) => [k, def]));
/**
 * The first pattern that fits decides, and a kind that fits none gets the standing drawing. A new
 * kind therefore needs its place in a pattern if it is to move otherwise.
 */
const [create] = DRAWINGS.find(([, kinds]) => kinds.test(kind)) ?? [standing];
const stage = make(document.body, `stage stage-${kind}`);
const drawing = create(stage, kind);
const samples = createSamplePeople(Math.random);

/** What the editor around this page has set, at whatever level it is. */
function askEditor<Name extends '__qvrPvAutoOn' | '__qvrPvSoundOn' | '__qvrPvMode' | '__qvrPvPlat'>(name: Name) {
  let frame: Window = window;
  for (let level = 0; level < 4 && frame.parent !== frame; level++) {
    frame = frame.parent;
    if (frame[name]) return frame[name];
  }
  return undefined;
}

const switches = { sound: true, auto: true };
try {
  // Only an explicit false switches off: without an editor the answer is undefined, and the switch
  // stays on.
  switches.sound = askEditor('__qvrPvSoundOn')?.() !== false;
  switches.auto = askEditor('__qvrPvAutoOn')?.() !== false;
} catch {
  // Framed from another origin: it says so by message.
}
let mode: 'test' | 'sample' = 'sample';

/** The settings, to look for gifts in. */
let wishes = '';

function look(settings: CardValues) {
  // Stored settings win over the defaults, and a field that was never stored keeps its default.
  const values = { ...defaults, ...settings };
  wishes = JSON.stringify(values);
  stage.dataset.qvt = window.QvrTheme?.pick(values.colorTheme, 'standard') ?? 'standard';
  drawing.look(values);
}

function turnTo(newMode: typeof mode) {
  // Without this, each further test would clear the drawing and wipe out what the tests before it
  // had built up.
  if (mode === newMode) return;
  mode = newMode;
  drawing.clear?.();
  askEditor('__qvrPvMode')?.({ win: window, mode });
}

let audio: AudioContext | undefined;
function ring() {
  if (!isPreview || !switches.sound || !ovById(kind)?.sound || document.hidden) return;
  // One context serves all tones and is made only when the first is due.
  audio ??= new AudioContext();
  // A browser may refuse sound until something was pressed.
  if (audio.state !== 'running') return;
  const tone = new OscillatorNode(audio, { frequency: 880 });
  const volume = new GainNode(audio, { gain: 0.04 });
  tone.connect(volume).connect(audio.destination);
  tone.start();
  tone.stop(audio.currentTime + 0.08);
}

function take(event: StageEvent | null) {
  if (!event) return;
  drawing.take(event);
  if (event.is === 'gift' || event.is === 'subscribe') ring();
}

/** Something that this overlay answers. */
function sampleEvent(): StageEvent | null {
  const { nickname: who, avatarUrl: face } = samples.random(card.site);
  // Samples keep to gifts of at most 100 coins, from the platform that the editor names for this
  // kind.
  const offered = card.gifts[platformOf(askEditor('__qvrPvPlat')?.(kind))].filter(({ coins }) => coins <= 100);
  // Mostly one that sets it in motion, where only some do.
  const wanted = offered.filter(({ name }) => wishes.includes(`"${name}"`));
  // Four times in five the gift is one that the settings name, if there is any. The quotes in the
  // search keep 'Rose' from being found inside a longer name.
  const gift = pick(wanted.length > 0 && Math.random() < 0.8 ? wanted : offered);
  // An overlay without triggers gives undefined here and so null, which take passes over.
  switch (pick(ovTriggers(kind))) {
    case 'gift':
      return gift ? { is: 'gift', who, face, count: 1, ...gift } : null;
    case 'like':
      return { is: 'like', who, face, count: 5 };
    case 'comment':
      return { is: 'comment', who, face, text: pick(COMMENTS) ?? '' };
    case 'follow':
      return { is: 'follow', who, face };
    case 'subscribe':
      return { is: 'subscribe', who, face, count: 1 };
    default:
      return null;
  }
}

function pick<Choice>(choices: readonly Choice[]): Choice | undefined {
  return choices[Math.floor(Math.random() * choices.length)];
}

// Before the line is opened, so that the drawing has its settings when the first event comes.
look(card.settings);

const line = io(card.site, { transports: ['websocket'], query: { overlay: card.token, card: kind } });
line.on('card:command', ({ name, data }: { name: string; data?: { key?: string } }) => {
  const { key = '' } = data ?? {};
  // Any name but clear and act goes to play, whose second argument is true only for 'play' itself.
  if (name === 'clear') drawing.clear?.();
  else if (name === 'act') drawing.act?.(key);
  else drawing.play?.(key, name === 'play');
});
line.on('card:test', (event: StageEvent) => {
  // Test mode holds back the samples until the editor asks for them again by message.
  if (isPreview) turnTo('test');
  take(event);
});

if (isPreview) {
  // Four events at once, so that the preview does not start empty and wait for the timer.
  if (switches.auto) for (let count = 0; count < 4; count++) take(sampleEvent());
  setInterval(() => {
    if (mode === 'sample' && switches.auto && !document.hidden) take(sampleEvent());
  }, SAMPLE_EVERY_MS);
  addEventListener('message', ({ data }) => {
    const message = asRecord(data);
    // The editor's message carries a kind, and settings for another overlay are left alone.
    if (message.type === 'qvr-nov-settings' && message.id === kind) look(asRecord(message.settings));
    if (message.type === 'qvr-preview-sound') switches.sound = message.on !== false;
    if (message.type === 'qvr-preview-auto') switches.auto = message.on !== false;
    if (message.type === 'qvr-preview-mode' && message.mode === 'sample') turnTo('sample');
  });
} else {
  line.on('card:settings', look);
  line.on('card:event', take);
  line.on('overlay:update', ({ metrics, settings }) => {
    window.WinGoal?.show({ ...metrics, winGoal: settings.winGoal });
  });
}
