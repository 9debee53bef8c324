import { clamp } from '../../../rules/values.ts';

let playing: HTMLAudioElement | null = null;

/** Lets the streamer hear a sound before it is chosen. The one before it ends. `volume`: 0 to 100. */
export function hearSound(url: string, volume: number): void {
  stopSound();
  const sound = new Audio(url);
  sound.volume = clamp(volume, 0, 100) / 100;
  playing = sound;
  sound.play().catch(() => {
    // It can't be played, or was stopped before it began.
  });
}

export function stopSound(): void {
  playing?.pause();
  playing = null;
}
