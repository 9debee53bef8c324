import { inSeason, SEASONS, THEME_IDS, THEMES } from '../../../rules/overlay/themes.ts';
import type { QvrTheme } from '../shared/page-faces.ts';

/** Which theme is drawn when. A page may stay open for days, so each question looks at the clock again. */
export function createThemeRegistry(now: () => number): QvrTheme {
  const IDS: string[] = [];
  const isPlain = (id: string) => THEMES.some((theme) => theme.id === id && !theme.season);

  function followSeason() {
    const drawable = THEMES.filter((theme) => registry.inSeason(theme.id));
    IDS.splice(0, IDS.length, ...drawable.map((theme) => theme.id));
  }

  const registry: QvrTheme = {
    LIST: THEMES,
    SEASONS,
    ALL: THEME_IDS,
    IDS,
    inSeason: (id, time = now()) => inSeason(id, time),
    resolve(value) {
      followSeason();
      const [id = '', base = 'standard'] = THEME_IDS.find((known) => known === value)?.split('~') ?? [];
      if (!id) return undefined;
      return registry.inSeason(id) ? id : base;
    },
    pick: (value, fallback) => registry.resolve(value) ?? fallback,
    withBase(id, previous) {
      if (isPlain(id)) return id;
      const drawn = registry.resolve(previous);
      const base = drawn && !isPlain(drawn) ? String(previous).split('~')[1] : drawn;
      return `${id}~${base ?? 'standard'}`;
    },
    options() {
      followSeason();
      const plain = THEMES.filter((theme) => !theme.season);
      const seasonal = THEMES.filter((theme) => theme.season);
      return [
        ...THEMES.filter(({ id }) => IDS.includes(id)).map(({ id, label }): [string, string] => [id, label]),
        ...seasonal.flatMap(({ id, label }) => plain.map((base): [string, string] => [`${id}~${base.id}`, label])),
      ];
    },
  };
  followSeason();
  return registry;
}
