import { colorOr } from '../../../rules/values.ts';

/** The value when it is a colour "#rgb" or "#rrggbb", else an empty text: nothing else may reach a style. */
export function hexColor(value: unknown): string {
  return typeof value === 'string' && /^#(?:[0-9a-f]{3}){1,2}$/i.test(value) ? value : '';
}

/** Whether dark text reads better on this "#rgb" or "#rrggbb". */
export function isLightHex(color: string): boolean {
  const digits = color.length === 4 ? color.replace(/[0-9a-f]/gi, '$&$&') : color;
  const [red, green, blue] = channels(digits);
  return (299 * red + 587 * green + 114 * blue) / 1000 > 150;
}

/** The colour of a text on this one. */
export function inkOn(color: string): string {
  return isLightHex(color) ? '#111' : '#fff';
}

/** The colour, or the fallback unless it is "#rrggbb", with an opacity from 0 to 1. */
export function hexToRgba(color: unknown, fallback: string, alpha: number): string {
  return `rgba(${channels(colorOr(color, fallback)).join(', ')}, ${alpha})`;
}

function channels(color: string): [red: number, green: number, blue: number] {
  const value = Number.parseInt(color.slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}
