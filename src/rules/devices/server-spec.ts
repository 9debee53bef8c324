import { cutText, textOf } from '../text.ts';
import { asRecord, clamp, isRecord, numberOr } from '../values.ts';

/** A set's Minecraft settings. Share codes and templates carry the same record, so its mixed names stay. */
export interface ServerSpec {
  mc_version: string;
  gamemode?: string;
  difficulty?: string;
  /** The game's heap in MB. */
  memoryMb?: number;
  /** Further lines of server.properties, by key. */
  properties?: Record<string, string>;
}

export const DEFAULT_MC_VERSION = '26.1.2';

const SPEC_GAMEMODES = ['survival', 'creative', 'adventure', 'spectator'];
const SPEC_DIFFICULTIES = ['peaceful', 'easy', 'normal', 'hard'];
const SPEC_LEVEL_TYPES = [
  'minecraft:normal',
  'minecraft:flat',
  'minecraft:large_biomes',
  'minecraft:amplified',
  'minecraft:single_biome_surface',
  'normal',
  'flat',
  'large_biomes',
  'largebiomes',
  'amplified',
  'default',
];
const DISTANCE = [2, 32] as const;

type Rule = (value: unknown) => string | undefined;

/** In the order in which server.properties gets them. No other key is ever taken from a spec. */
const SPEC_PROP_NESTED: Readonly<Record<string, Rule>> = {
  pvp: _normBool,
  'spawn-monsters': _normBool,
  'allow-nether': _normBool,
  hardcore: _normBool,
  'level-type': (value) => _normEnum(value, SPEC_LEVEL_TYPES),
  'level-seed': (value) => cutText(oneLine(value), 128) || undefined,
  'view-distance': (value) => _normInt(value, DISTANCE),
  'simulation-distance': (value) => _normInt(value, DISTANCE),
};

/**
 * Makes a spec of anything that was stored or sent; null when there is none. A value that can't be used goes, and the
 * usual one applies. Only a Minecraft version out of range fails, with the status 400.
 */
export function sanitizeServerSpec(rawSpec: unknown): ServerSpec | null {
  if (!isRecord(rawSpec)) return null;
  const version = textOf(rawSpec.mc_version ?? '').trim() || DEFAULT_MC_VERSION;
  if (!_isVersionAllowed(version)) {
    const message = `Minecraftバージョン "${version}" は対応範囲外です（対応バージョン: 1.18〜1.21.x、または 26.1.2 以降）`;
    throw Object.assign(new Error(message), { status: 400 });
  }
  const spec: ServerSpec = { mc_version: version };

  const gamemode = _normEnum(rawSpec.gamemode, SPEC_GAMEMODES);
  if (gamemode) spec.gamemode = gamemode;
  const difficulty = _normEnum(rawSpec.difficulty, SPEC_DIFFICULTIES);
  if (difficulty) spec.difficulty = difficulty;
  // An empty text would read as 0, and that as the least.
  const memoryMb = textOf(rawSpec.memoryMb).trim() ? numberOr(rawSpec.memoryMb, null) : null;
  if (memoryMb !== null) spec.memoryMb = clamp(Math.round(memoryMb), 1024, 32_768);

  const given = asRecord(rawSpec.properties);
  const properties = Object.entries(SPEC_PROP_NESTED).flatMap(([key, rule]) => {
    const value = Object.hasOwn(given, key) ? rule(given[key]) : undefined;
    return value === undefined ? [] : [[key, value]];
  });
  if (properties.length > 0) spec.properties = Object.fromEntries(properties);
  return spec;
}

/** The set's own lines of server.properties, in the file's order. */
export function specProperties({ gamemode, difficulty, properties }: ServerSpec): [key: string, value: string][] {
  const all = Object.entries({ gamemode, difficulty, ...properties });
  return all.filter((entry): entry is [string, string] => Boolean(entry[1]));
}

/** 1.18 to 1.21 with any patch, or 26.1.2 and later in the newer way of counting by years. */
function _isVersionAllowed(version: string): boolean {
  const minor = /^1\.(\d+)(?:\.\d+)?$/.exec(version)?.[1];
  if (minor !== undefined) return Number(minor) >= 18 && Number(minor) <= 21;
  const parts = /^(\d+)\.(\d+)(?:\.(\d+))?$/.exec(version);
  if (!parts) return false;
  const [year, drop, hotfix] = [Number(parts[1]), Number(parts[2]), Number(parts[3] ?? 0)];
  return year > 26 || (year === 26 && (drop > 1 || (drop === 1 && hotfix >= 2)));
}

function _normEnum(value: unknown, allowed: readonly string[]): string | undefined {
  const text = oneLine(value).toLowerCase();
  return allowed.includes(text) ? text : undefined;
}

function _normBool(value: unknown): string | undefined {
  const text = ['boolean', 'number', 'string'].includes(typeof value) ? String(value).trim().toLowerCase() : '';
  if (text === 'true' || text === '1') return 'true';
  return text === 'false' || text === '0' ? 'false' : undefined;
}

function _normInt(value: unknown, [min, max]: readonly [number, number]): string | undefined {
  const number = Number.parseInt(textOf(value), 10);
  return Number.isNaN(number) ? undefined : String(clamp(number, min, max));
}

function oneLine(value: unknown): string {
  return textOf(value)
    .replace(/[\r\n]+/g, ' ')
    .trim();
}
