import { themeNow } from '../../../../overlays/themes/now.ts';
import { createThemeRegistry } from '../../../../overlays/themes/registry.ts';
import { Badge, PickField } from '../../../ui/index.ts';

const themes = createThemeRegistry(themeNow);

/** A seasonal theme is stored with the plain one that comes after it. Once its season is over, that one is left. */
export function withoutPastSeason(value: string): string {
  const shown = themes.resolve(value) ?? 'standard';
  return value.startsWith(`${shown}~`) ? value : shown;
}

interface ThemeFieldProps {
  label: string;
  value: string;
  /** Not every overlay has all of them, and a newer member site may have others. */
  offered?: readonly { value: string; label: string }[];
  onChange(value: string): unknown;
}

/** The themes of today, each in its own colours. */
export function ThemeField({ label, value, offered = OWN, onChange }: ThemeFieldProps) {
  const choices = offered.filter((choice) => !choice.value.includes('~') && themes.inSeason(choice.value));
  const isOffered = (id: string) => choices.some((choice) => choice.value === id);
  const shown = themes.resolve(value) ?? value.split('~').find(isOffered) ?? 'standard';
  return (
    <PickField
      label={label}
      value={shown}
      options={choices.map((choice) => {
        const season = knownTheme(choice.value)?.season;
        return {
          ...choice,
          picture: <Sample theme={choice.value} />,
          note: season && <Badge kind="quiet">{seasonText(season)}</Badge>,
        };
      })}
      onChange={(theme) => theme !== shown && onChange(knownTheme(theme) ? themes.withBase(theme, value) : theme)}
    />
  );
}

const OWN = themes.LIST.map(({ id, label }) => ({ value: id, label }));
const knownTheme = (id: string) => themes.LIST.find((theme) => theme.id === id);

function Sample({ theme }: { theme: string }) {
  return (
    <span class="theme-sample" data-qvt={theme} data-no-i18n aria-hidden="true">
      Aa
    </span>
  );
}

function seasonText(season: string): string {
  const [month, day] = themes.SEASONS[season]?.to.split('-').map(Number) ?? [];
  return `期間限定 〜${month}/${day}`;
}
