import { expect, test } from 'vitest';
import { bundle } from '../../scripts/build-pages.ts';
import { THEMES } from '../../src/rules/overlay/themes.ts';

const [sheet] = (await bundle(['src/pages/overlays/theme-core.css'])).values();
const looks = new Map(
  [...new TextDecoder().decode(sheet).matchAll(/\[data-qvt="?(\w+)"?\] \{([^}]*)\}/g)].map(([, id, rules = '']) => [
    id,
    new Map([...rules.matchAll(/--qvt-(\w+):\s*([^;]*);/g)].map(([, name, value = '']) => [name, value])),
  ]),
);

// The standard look is each overlay's own, and glass lets the game through.
test.each(THEMES.filter(({ id }) => id !== 'standard' && id !== 'glass'))(
  'texts of $id can be read on its surface',
  ({ id }) => {
    const look = looks.get(id);
    const [color = ''] = colorsOf(look?.get('text'));
    const surface = colorsOf(look?.get('surface'));
    expect(surface).not.toEqual([]);
    expect(surface.filter((behind) => contrast(color, behind) < 4.5)).toEqual([]);
    for (const name of ['frame', 'accent']) expect(look?.get(name)).toMatch(/^#/);
  },
);

/** Those that let nothing through. */
function colorsOf(value = ''): string[] {
  return [...value.matchAll(/#([0-9a-f]+)\b/g)].flatMap(([, digits = '']) => {
    if (digits.length === 6) return digits;
    return digits.length === 3 ? digits.replace(/./g, '$&$&') : [];
  });
}

/** As web pages are judged by: from 1 to 21. */
function contrast(one: string, other: string): number {
  const [darker = 0, lighter = 0] = [brightness(one), brightness(other)].sort((a, b) => a - b);
  return (lighter + 0.05) / (darker + 0.05);
}

function brightness(color: string): number {
  const [red = 0, green = 0, blue = 0] = (color.match(/../g) ?? []).map((part) => {
    const light = Number.parseInt(part, 16) / 255;
    return light <= 0.04045 ? light / 12.92 : ((light + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}
