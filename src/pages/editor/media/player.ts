import { clamp } from '../../../rules/values.ts';

let playing: HTMLAudioElement | null = null;

/** `volume`: 0 to 100. */
export function playSound(url: string, volume: number): HTMLAudioElement {
  const sound = new Audio(url);
  sound.volume = clamp(volume, 0, 100) / 100;
  sound.play().catch((error) => console.warn(`${url}:`, error));
  return sound;
}

/** Lets the streamer hear a sound before it is chosen. The one before it ends. `volume`: 0 to 100. */
export function hearSound(url: string, volume: number): void {
  stopSound();
  playing = playSound(url, volume);
}

export function stopSound(): void {
  playing?.pause();
  playing = null;
}
