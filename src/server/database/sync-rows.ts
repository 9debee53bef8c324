import { normalizeRouletteItems, rouletteDisplayOf, rouletteModeOf } from '../../rules/matching/trigger-match.ts';
import { normalizeSetSettings } from '../../rules/overlay/overlay-settings.ts';
import { cutText, textOf } from '../../rules/text.ts';
import { asList, asRecord, numberOr } from '../../rules/values.ts';
import { buildParamsJson, soundVolume } from './actions.ts';
import { parseRecord } from './columns.ts';
import { FLAG_DEFAULT_COLOR } from './flags.ts';
import { ROULETTE_DEFAULT_COLOR } from './roulettes.ts';

/**
 * The member site's rows as columns of the tables here. Each function always gives the same columns in the same order:
 * the statements that store them are made from its answer for an empty row. Columns of this machine, such as a set's
 * Minecraft server, are not among them and so outlive every pull.
 */
export type SiteRow = Readonly<Record<string, unknown>>;
export type Columns = Readonly<Record<string, string | number | null>>;

export function setColumns(row: SiteRow): Columns {
  return {
    name: textOf(row.name ?? ''),
    mode: row.mode === 'real' ? 'real' : 'game',
    is_favorite: row.is_favorite ? 1 : 0,
    category_name: optionalText(row.category_name),
    template_name: optionalText(row.template_name),
    category_icon_url: optionalText(row.category_icon_url),
    source_template_id: leadingInteger(row.source_template_id) || null,
    // The site's order of the sets. Absent: the stored time stays.
    updated_at: optionalText(row.updated_at),
    // Whoever gets it from the site has it.
    away_with: null,
    ...revisionColumns(row),
  };
}

export function overlayColumns(row: SiteRow): Columns {
  return {
    name: textOf(row.name ?? '枠'),
    settings: JSON.stringify(normalizeSetSettings(recordOf(row.settings))),
    ...revisionColumns(row),
  };
}

export function flagColumns(row: SiteRow): Columns {
  return {
    name: textOf(row.name ?? ''),
    color: textOf(row.color ?? FLAG_DEFAULT_COLOR),
    sort_order: leadingInteger(row.sort_order),
    away_with: null,
    ...revisionColumns(row),
  };
}

export function rouletteColumns(row: SiteRow): Columns {
  return {
    name: textOf(row.name ?? ''),
    color: textOf(row.color ?? ROULETTE_DEFAULT_COLOR),
    sort_order: leadingInteger(row.sort_order),
    mode: rouletteModeOf(row.mode),
    display: rouletteDisplayOf(row.display),
    items_json: JSON.stringify(normalizeRouletteItems(row.items)),
    ...revisionColumns(row),
  };
}

/** The gifts that a roulette spins. */
export function rouletteGiftNames(row: SiteRow): string[] {
  return asList(row.gifts).flatMap((name) => (typeof name === 'string' ? cutText(name, 100) : []));
}

/** What an action refers to, as ids of this file. */
export interface ActionReferences {
  rouletteId(siteId: unknown): number | null;
  flagId(flag: { id: unknown; name: unknown; color: unknown }): number | null;
  /** The member site's address, for pictures that it names by path. */
  memberSite: string;
}

export function actionColumns(row: SiteRow, { rouletteId, flagId, memberSite }: ActionReferences): Columns {
  const params = recordOf(row.params_json);
  const trigger = recordOf(row.trigger_json);
  const device = textOf(row.device || 'minecraft');
  const image = optionalText(params.image);
  const { commands, steps, showName, showFirework, listHidden } = params;
  return {
    name: textOf(row.name ?? params.name ?? ''),
    platform: textOf(row.platform ?? '') || null,
    trigger_json: JSON.stringify({ type: trigger.type || 'gift', data: recordOf(trigger.data) }),
    device,
    params_json: buildParamsJson(device, {
      commands,
      steps: withLocalRoulettes(steps, rouletteId),
      showName,
      showFirework,
      listHidden,
    }),
    description: cutText(textOf(params.description ?? ''), 500),
    repeat_count: leadingInteger(row.repeat_count) || 1,
    interval_ms: leadingInteger(params.interval_ms),
    delay_ms: leadingInteger(params.delay_ms),
    action_image: image?.startsWith('/oi/') ? memberSite + image : image,
    audio: soundColumn(recordOf(params.sound)),
    sort_order: leadingInteger(row.sort_order),
    flag_id: flagId({ id: params.flagId, name: params.flagName, color: params.flagColor }),
    enabled: (row.enabled ?? true) ? 1 : 0,
    ...revisionColumns(row),
  };
}

function withLocalRoulettes(steps: unknown, rouletteId: ActionReferences['rouletteId']): unknown {
  if (!Array.isArray(steps)) return steps;
  return steps.map((step) => {
    const { type, rouletteTagId } = asRecord(step);
    return type === 'roulette' && rouletteTagId != null ? { ...step, rouletteTagId: rouletteId(rouletteTagId) } : step;
  });
}

/** A sound in a file of another machine can't be played here; the site sends only those with an address. */
function soundColumn({ url, name, volume, kind }: SiteRow): string | null {
  if (!url) return null;
  return JSON.stringify({
    url: textOf(url),
    file: null,
    name: cutText(textOf(name ?? ''), 100),
    volume: soundVolume(volume),
    kind: textOf(kind || 'url'),
  });
}

function revisionColumns(row: SiteRow) {
  return { rev: numberOr(row.rev, null), deleted_at: deletionTime(row) };
}

/** Null for a row that lives. Older answers only say that a row is deleted. */
export function deletionTime(row: SiteRow): string | null {
  return textOf(row.deleted_at ?? '') || (row._deleted ? new Date().toISOString() : null);
}

/** Answers hold records as they are, or as JSON text. */
function recordOf(value: unknown): SiteRow {
  return typeof value === 'string' ? parseRecord(value) : asRecord(value);
}

function optionalText(value: unknown): string | null {
  return value == null ? null : textOf(value);
}

/** "12 times" reads 12, 7.9 reads 7; without a number at the start it is 0. */
export function leadingInteger(value: unknown): number {
  return Number.parseInt(textOf(value ?? ''), 10) || 0;
}
