import type { TtsKind, TtsSettings } from '../../../../../rules/speech/tts-records.ts';
import { TX } from '../../../ui/index.ts';

const KINDS: Readonly<Record<TtsKind, string>> = {
  comment: 'コメント',
  gift: 'ギフト',
  follow: 'フォロー',
  join: '入室',
};

/** What is read, by whom and how fast, in one line. */
export function summaryOf({ kinds = {}, rate = 1 }: TtsSettings, voice: string): string {
  const read = Object.entries(KINDS)
    .filter(([kind]) => kinds[kind as TtsKind])
    .map(([, name]) => TX(name));
  return TX('{kinds}／{voice}・速さ{rate}', {
    kinds: read.join(TX('・')) || TX('読むものなし'),
    voice,
    rate: Number(rate).toFixed(1),
  });
}
