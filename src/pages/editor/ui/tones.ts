/** A tone that the page makes itself: it needs no file, and sounds at once. */
export interface Tone {
  hertz: number;
  /** Seconds from now. */
  start: number;
  seconds: number;
  /** From 0 to 1. */
  loudness: number;
  /** Until it is at its loudest. */
  riseSeconds: number;
}

/** An exponential way never reaches 0. */
const SILENT = 0.0001;

/** Gives the way to end them early. Without sound on this machine nothing happens. */
export function playTones(tones: readonly Tone[]): () => void {
  try {
    const audio = new AudioContext();
    const close = () => {
      if (audio.state !== 'closed') void audio.close();
    };
    for (const { hertz, start, seconds, loudness, riseSeconds } of tones) {
      const tone = audio.createOscillator();
      const volume = audio.createGain();
      const at = audio.currentTime + start;
      tone.type = 'square';
      tone.frequency.value = hertz;
      volume.gain.setValueAtTime(SILENT, at);
      volume.gain.exponentialRampToValueAtTime(Math.max(2 * SILENT, loudness), at + riseSeconds);
      volume.gain.exponentialRampToValueAtTime(SILENT, at + seconds);
      tone.connect(volume).connect(audio.destination);
      tone.start(at);
      tone.stop(at + seconds + 0.02);
    }
    const lastEnd = Math.max(0, ...tones.map(({ start, seconds }) => start + seconds));
    setTimeout(close, (lastEnd + 0.2) * 1000);
    return close;
  } catch {
    return () => {};
  }
}
