/*
 * Puts a reader and a sound tab on window, through which the page has site events read aloud.
 * attach joins the line in a role and listens: reader:turn fills turn, setSettings fills settings,
 * and an event is spoken only when both allow it. Events and tests alike go through say, which
 * picks a voice, shows the subtitle and queues an utterance. Until the first reader:turn the tab
 * counts as not ready and reads no events.
 */
import type { BrowserReader, BrowserVoice, SoundTab } from '../../src/pages/editor/live/speech/site/site-scripts.ts';
import type { TtsKind, TtsSettings } from '../../src/rules/speech/tts-records.ts';
import { createTtsText, type TtsEvent } from '../../src/rules/speech/tts-text.ts';

/**
 * The voice that the member site gives its pages, in small. Not every browser has voices, so it has four of its own: what
 * they say stands at the page's lower edge. A browser that can speak is heard as well.
 */

const VOICES: readonly (BrowserVoice & { rank: number })[] = [
  { name: 'こずえ', lang: 'ja-JP', rank: 0 },
  { name: 'いぶき', lang: 'ja-JP', rank: 2 },
  { name: 'Rowan', lang: 'en-US', rank: 0 },
  { name: 'Klara', lang: 'de-DE', rank: 1 },
];

const { sentence, sample } = createTtsText(Math.random);
let settings: TtsSettings = {};
let turn: { isProgramLive: boolean; isHere: boolean } | null = null;

/** Long enough to be read. */
const SHOWN_MS = 6000;
let silence: ReturnType<typeof setTimeout> | undefined;
const subtitle = document.createElement('p');
subtitle.id = 'practice-voice';
subtitle.style.cssText = `position: fixed;
  inset: auto auto calc(var(--bar, 0px) + 4px) calc(var(--side, 0px) + 8px); padding: 2px 10px;
  border-radius: 6px; background: #000c; color: #fff; font: 13px/20px system-ui; pointer-events: none; z-index: 9`;

/**
 * An empty language means Japanese, and 'all' lets all four voices through. A chosen voice counts
 * only within the language: 'Klara' with 'en' gives Rowan, and 'fr' gives null, so that say stays
 * quiet.
 */
function pickVoice({ lang, voice }: TtsSettings): BrowserVoice | null {
  const wanted = VOICES.filter((one) => lang === 'all' || one.lang.startsWith(lang || 'ja'));
  return wanted.find(({ name }) => name === voice) ?? wanted[0] ?? null;
}

function say(text: string, how: TtsSettings): string | null {
  const voice = pickVoice(how);
  if (!voice || !text) return null;
  subtitle.textContent = `${voice.name}：${text}`;
  document.body.append(subtitle);
  // Each sentence gets its full six seconds; without this, the timer of the one before would take
  // it away early.
  clearTimeout(silence);
  silence = setTimeout(() => subtitle.remove(), SHOWN_MS);
  const spoken = new SpeechSynthesisUtterance(text);
  Object.assign(spoken, {
    lang: voice.lang,
    rate: how.rate ?? 1,
    pitch: how.pitch ?? 1,
    volume: (how.volume ?? 100) / 100,
  });
  speechSynthesis.speak(spoken);
  return voice.name;
}

function stop() {
  subtitle.remove();
  speechSynthesis.cancel();
}

const reader: BrowserReader = {
  supported: () => true,
  voices: () => VOICES,
  voiceRank: ({ name }) => VOICES.find((voice) => voice.name === name)?.rank ?? 2,
  pickVoice,
  setSettings(news) {
    settings = news;
    if (!settings.on) stop();
  },
  readHere: () => turn?.isHere === true,
  setReadHere() {},
  test: (how, kind) => say(sample(kind, how), how),
  stop,
  attach(line, role, token) {
    const join = () => line.emit(role, { token });
    // A line that is connected already has its connect event behind it, so the role is sent at
    // once. The listener below sends it again after a reconnection.
    if (line.connected) join();
    line.on('connect', join);
    line.on('reader:turn', (news) => {
      turn = news;
    });
    line.on('reader:stop', stop);
    line.on('reader:event', ({ kind, event }: { kind: TtsKind; event: TtsEvent }) => {
      if (turn?.isHere && settings.on && settings.kinds?.[kind]) say(sentence(kind, event, settings), settings);
    });
  },
};

const sound: SoundTab = {
  ready: () => turn !== null,
  appLive: () => turn?.isProgramLive === true,
  canPlay: () => turn?.isHere === true,
  holder: () => 'tab',
};

Object.assign(window, { QVRTTS: reader, QVRSound: sound });
