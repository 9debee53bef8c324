import { clamp } from '../../../../rules/values.ts';

let playing: HTMLAudioElement | null = null;

type OnRefused = (reason: unknown) => unknown;

/** `volume`: 0 to 100. */
export function playSound(
  url: string,
  volume: number,
  onRefused: OnRefused = (reason) => console.warn(`${url}:`, reason),
): HTMLAudioElement {
  const sound = new Audio(url);
  sound.volume = clamp(volume, 0, 100) / 100;
  sound.play().catch(onRefused);
  return sound;
}

/** Lets the streamer hear a sound before it is chosen. The one before it ends. `volume`: 0 to 100. */
export function hearSound(url: string, volume: number, onRefused?: OnRefused): void {
  stopSound();
  playing = playSound(url, volume, onRefused);
}

/** Changes the volume of the sound that is being heard. */
export function turnSound(volume: number): void {
  if (playing) playing.volume = clamp(volume, 0, 100) / 100;
}

export function stopSound(): void {
  playing?.pause();
  playing = null;
}
