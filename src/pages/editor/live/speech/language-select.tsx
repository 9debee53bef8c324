import type { TtsSettings } from '../../../../rules/speech/tts-records.ts';
import { Select } from '../../ui/index.ts';
import { tts } from './tts.ts';

interface LanguageSelectProps {
  settings: TtsSettings;
  languages: readonly { value: string; label: string }[];
}

/** Voices have one language each: another one begins with its best voice. */
export function LanguageSelect({ settings: { lang }, languages }: LanguageSelectProps) {
  return (
    <Select
      label="言語"
      value={lang || 'ja'}
      options={[...languages, { value: 'all', label: 'すべて' }]}
      onChange={(lang) => tts.change({ lang, voice: '' })}
    />
  );
}
