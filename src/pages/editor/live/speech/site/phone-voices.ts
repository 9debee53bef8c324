/** A voice that the phone's app can read with, once its pack is there. Several can share one. */
export interface PhoneVoice {
  id: number;
  name: string;
  style: string;
  /** Its pack. */
  file: number;
}

export interface PhoneStatus {
  /** The pack that is on its way. */
  downloading?: number | string | null;
  /** From 0 to 1. */
  progress: number;
  installed: readonly number[];
  error: string;
}

export function phoneVoiceName({ name, style }: PhoneVoice): string {
  return `${name}（${style}）`;
}

/** Who has several styles stands together, where the first of them is. */
export function phoneVoiceChoices(voices: readonly PhoneVoice[], installed: readonly number[]) {
  const names = [...new Set(voices.map(({ name }) => name))];
  return names.flatMap((name) =>
    voices
      .filter((voice) => voice.name === name)
      .map((voice) => ({
        value: voice.id,
        label: phoneVoiceName(voice) + (installed.includes(voice.file) ? ' ✓' : ''),
        isName: true,
        group: name,
      })),
  );
}
