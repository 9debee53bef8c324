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

/** By the two letters with which a voice names it. */
export const languageName = (code: string): string => LANGUAGES[code] ?? code;

interface LanguageSelectProps {
  settings: TtsSettings;
  languages: readonly { value: string; label: string }[];
}

/** Voices have one language each: another one begins with its best voice. */
export function LanguageSelect({ settings: { lang }, languages }: LanguageSelectProps) {
  const offered = [...languages, { value: 'all', label: 'すべて' }];
  // Chosen at another device, which has other voices.
  const isElsewhere = lang && !offered.some(({ value }) => value === lang);
  return (
    <Select
      label="言語"
      value={lang || 'ja'}
      options={isElsewhere ? [{ value: lang, label: languageName(lang) }, ...offered] : offered}
      onChange={(lang) => tts.change({ lang, voice: '' })}
    />
  );
}
