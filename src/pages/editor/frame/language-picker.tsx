import { flushSaves } from '../saving/save-gate.ts';
import { languages, Select, setLanguage } from '../ui/index.ts';

/** The page loads again in the language that is chosen. */
export function LanguagePicker() {
  const { page, names } = languages();
  return (
    <Select
      bare
      label="言語"
      value={page}
      options={Object.entries(names).map(([value, label]) => ({ value, label, isName: true }))}
      onChange={async (language) => {
        if (language === page) return;
        await flushSaves();
        setLanguage(language);
      }}
    />
  );
}
