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
  /** Not every overlay has all of them. */
  offered?: readonly string[];
  onChange(value: string): unknown;
}

/** The themes of today, each in its own colours. */
export function ThemeField({ label, value, offered, onChange }: ThemeFieldProps) {
  const shown = themes.resolve(value) ?? 'standard';
  return (
    <PickField
      label={label}
      value={shown}
      options={themes.LIST.filter(({ id }) => themes.inSeason(id) && (offered?.includes(id) ?? true)).map((theme) => ({
        value: theme.id,
        label: theme.label,
        picture: <Sample theme={theme.id} />,
        note: theme.season && <Badge kind="quiet">{seasonText(theme.season)}</Badge>,
      }))}
      onChange={(theme) => theme !== shown && onChange(themes.withBase(theme, value))}
    />
  );
}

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
