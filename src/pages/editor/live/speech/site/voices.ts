import type { TtsSettings } from '../../../../../rules/speech/tts-records.ts';
import type { BrowserVoice } from './site-scripts.ts';

/** By the rank that the site's reader gives a voice. */
const RANKS = ['おすすめ（自然な声）', 'ネットの声', 'パソコンの声'];

export const languageOf = (voice: BrowserVoice) => voice.lang.slice(0, 2).toLowerCase();

interface VoiceChoice {
  value: string;
  label: string;
  isName?: boolean;
  group?: string | undefined;
  disabled?: boolean;
}

export function voiceChoices(
  voices: readonly BrowserVoice[],
  rankOf: (voice: BrowserVoice) => number,
  { lang }: TtsSettings,
): VoiceChoice[] {
  const isAll = lang === 'all';
  const wanted = (lang || 'ja').slice(0, 2).toLowerCase();
  const choices = voices
    .filter((voice) => isAll || languageOf(voice) === wanted)
    .map((voice) => ({ voice, rank: rankOf(voice) }))
    .sort((a, b) => a.rank - b.rank || a.voice.name.localeCompare(b.voice.name))
    .map(({ voice: { name, lang }, rank }) => ({
      value: name,
      label: `${rank === 0 ? '★ ' : ''}${name}${isAll ? `（${lang}）` : ''}`,
      isName: true,
      group: RANKS[rank],
    }));
  const none = { value: 'none', label: 'この端末にはこの言葉の声がありません', disabled: true };
  return [{ value: '', label: '自動（いちばん良い声）' }, ...(choices.length > 0 ? choices : [none])];
}
