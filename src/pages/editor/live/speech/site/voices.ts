import type { TtsSettings } from '../../../../../rules/speech/tts-records.ts';
import { languageName } from '../language-select.tsx';
import type { BrowserVoice } from './site-scripts.ts';

/** These two come first. */
const FIRST = ['en', 'ja'];

/** By the rank that the site's reader gives a voice. */
const RANKS = ['おすすめ（自然な声）', 'ネットの声', 'パソコンの声'];

const languageOf = (voice: BrowserVoice) => voice.lang.slice(0, 2).toLowerCase();

/** Those of the voices, and the chosen one, which another device may have a voice for. */
export function languageChoices(voices: readonly BrowserVoice[], { lang = 'ja' }: TtsSettings) {
  const codes = new Set(['ja', ...voices.map(languageOf), ...(lang && lang !== 'all' ? [lang] : [])]);
  return [...codes]
    .sort((a, b) => FIRST.indexOf(b) - FIRST.indexOf(a) || (a < b ? -1 : 1))
    .map((code) => ({ value: code, label: languageName(code) }));
}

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
