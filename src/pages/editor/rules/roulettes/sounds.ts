import { clamp } from '../../../../rules/values.ts';
import { playTones, type Tone } from '../../ui/index.ts';

/** What a roulette sounds like. The overlays are silent: the streamer's own page sounds for all of them. */

let stopTicks = () => {};

/** Ticks like a wheel that slows down. It ends the one before. `loudness`: 0 to 1. */
export function playRouletteSpinSfx(seconds: number, loudness: number): void {
  stopTicks();
  stopTicks = loudness > 0 ? playTones(ticks(clamp(seconds || 15, 1, 60), loudness)) : () => {};
}

export function playRouletteWinSfx(loudness: number): void {
  if (loudness > 0) playTones(jingle(0, loudness));
}

let stopSample = () => {};
const SAMPLE_S = 3;

/** A short spin and its end, to hear how loud they are. */
export function previewRouletteSfx(loudness: number): void {
  stopSample();
  if (loudness > 0) stopSample = playTones([...ticks(SAMPLE_S, loudness), ...jingle(SAMPLE_S + 0.1, loudness)]);
}

export function stopPreview(): void {
  stopSample();
}

function ticks(seconds: number, loudness: number): Tone[] {
  const tones: Tone[] = [];
  for (let start = 0; start < seconds; ) {
    const part = start / seconds;
    tones.push({ hertz: 880 - 140 * part, start, seconds: 0.028, loudness: 0.22 * loudness, riseSeconds: 0.003 });
    start += 0.07 + 0.38 * (1 - (1 - part) ** 2);
  }
  return tones;
}

const RISING_HZ = [784, 988, 1175, 1568];

function jingle(start: number, loudness: number): Tone[] {
  const note = { riseSeconds: 0.01 };
  return [
    ...[...RISING_HZ, ...RISING_HZ].map((hertz, place) => {
      return { ...note, hertz, start: start + 0.09 * place, seconds: 0.081, loudness: 0.25 * loudness };
    }),
    { ...note, hertz: 1568, start: start + 0.72, seconds: 0.8, loudness: 0.3 * loudness },
  ];
}
