import type { TtsSettings } from '../../../../rules/speech/tts-records.ts';
import { Select } from '../../ui/index.ts';
import { tts } from './tts.ts';

const LANGUAGES: Readonly<Record<string, string>> = {
  ja: '日本語',
  en: '英語',
  es: 'スペイン語',
  pt: 'ポルトガル語',
  fr: 'フランス語',
  de: 'ドイツ語',
  it: 'イタリア語',
  ko: '韓国語',
  zh: '中国語',
  id: 'インドネシア語',
  th: 'タイ語',
  vi: 'ベトナム語',
  ru: 'ロシア語',
  ar: 'アラビア語',
  tr: 'トルコ語',
};

/** These two come first. */
const FIRST = ['en', 'ja'];

/** Those of the voices, by two letters, and the chosen one, which another device may have a voice for. */
export function languageChoices(ofVoices: readonly string[], { lang = 'ja' }: TtsSettings) {
  const codes = new Set(['ja', ...ofVoices, ...(lang && lang !== 'all' ? [lang] : [])]);
  return [...codes]
    .sort((a, b) => FIRST.indexOf(b) - FIRST.indexOf(a) || (a < b ? -1 : 1))
    .map((code) => ({ value: code, label: LANGUAGES[code] ?? code }));
}

interface LanguageSelectProps {
  settings: TtsSettings;
  /** By the two letters of each voice's. */
  ofVoices?: readonly string[];
}

/** Voices have one language each: another one begins with its best voice. */
export function LanguageSelect({ settings, ofVoices = [] }: LanguageSelectProps) {
  return (
    <Select
      label="言語"
      value={settings.lang || 'ja'}
      options={[...languageChoices(ofVoices, settings), { value: 'all', label: 'すべて' }]}
      onChange={(lang) => tts.change({ lang, voice: '' })}
    />
  );
}
