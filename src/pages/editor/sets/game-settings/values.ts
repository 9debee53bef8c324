import type { EffectGroup, GameDeclaration, GameField, GameValues } from '../../../../rules/editor/browser-games.ts';
import { numberOr } from '../../../../rules/values.ts';
import { pageText } from '../../ui/index.ts';

/** What a game's own file means for its settings. */

/** Where the game and its overlays stand on the phone's screen: set up there, and stored in the same record. */
const PHONE_LAYOUT = ['frOn', 'frPlace', 'frCtl', 'frType', 'frOri', 'frItems'];
/** The game's rules have their effects' pictures. */
const PICTURES_FILLED = '_effImgFilled';
const LOOK_OF_LIST = 'ギフト一覧の見せ方';

/** With the settings of the site's gift list, where the game shows one. What the game says itself goes before them. */
export function withListSettings(declaration: GameDeclaration, ofList: readonly GameField[]): GameDeclaration {
  const { settings = [], giftList, giftListDef = {} } = declaration;
  if (giftList !== true) return declaration;
  const added = ofList
    .filter(({ k }) => k && !settings.some((own) => own.k === k))
    .map((field) => ({
      ...field,
      group: LOOK_OF_LIST,
      def: Object.hasOwn(giftListDef, field.k ?? '') ? giftListDef[field.k ?? ''] : field.def,
    }));
  return { ...declaration, settings: [...settings, ...added] };
}

/**
 * The whole record as it is saved. What the page doesn't know of is carried along where it is the streamer's: the phone's
 * layout, and the looks of the gift list, whose script may not have come.
 */
export function valuesOf(stored: GameValues, { settings = [], giftList }: GameDeclaration): GameValues {
  const values: Record<string, unknown> = {};
  for (const [key, value] of Object.entries(stored)) {
    const isCarried = PHONE_LAYOUT.includes(key) || (giftList === true && key.startsWith('gl'));
    if (isCarried && value !== null) values[key] = value;
  }
  if (stored[PICTURES_FILLED]) values[PICTURES_FILLED] = 1;
  for (const { k, type, def } of settings) {
    if (!k) continue;
    const value = stored[k];
    if (type === 'rules') values[k] = Array.isArray(value) ? value : (def ?? []);
    else values[k] = value === undefined || value === null || value === '' ? def : value;
  }
  return values;
}

/** Whether the game shows its gift list. It does unless somebody has switched it off. */
export function isListShown({ glOn }: GameValues): boolean {
  return ![false, 0, 'false', '0'].includes(glOn as string);
}

/** In pixels. */
export function screenOf(declaration: GameDeclaration | null): { width: number; height: number } {
  const { w, h } = declaration?.screen ?? {};
  return { width: Math.trunc(numberOr(w, 0)) || 540, height: Math.trunc(numberOr(h, 0)) || 960 };
}

const TWO_SIDES = [
  { k: 'assist', label: 'お助け', mark: '▲' },
  { k: 'sabotage', label: '妨害', mark: '▼' },
] as const;

/** What helps the streamer, and what hinders them. */
export function sidesOf({ groups = [] }: GameDeclaration): readonly Required<EffectGroup>[] {
  const named = groups.filter(({ k }) => k).slice(0, 2);
  if (named.length < 2) return TWO_SIDES;
  return TWO_SIDES.map(({ label, mark }, side) => ({
    k: named[side]?.k ?? '',
    label: named[side]?.label || label,
    mark: named[side]?.mark || mark,
  }));
}

/** What viewers can set off, to choose from: side by side, and last what is on neither side. */
export function effectChoices(declaration: GameDeclaration) {
  const { effects = [] } = declaration;
  const sides = sidesOf(declaration);
  const choicesOf = (group: string, isIn: (kind: string | undefined) => boolean) =>
    effects
      .filter(({ kind }) => isIn(kind))
      .map(({ k, emoji, label }) => ({ value: k, label: emoji ? `${emoji} ${label}` : label, group }));
  return [
    ...sides.flatMap(({ k, label, mark }) => choicesOf(`${mark} ${pageText(label)}`, (kind) => kind === k)),
    ...choicesOf('その他', (kind) => !sides.some(({ k }) => k === kind)),
  ];
}
