import { rouletteModeOf } from '../../rules/matching/trigger-match.ts';
import { DEFAULT_OVERLAY_SETTINGS } from '../../rules/overlay/overlay-settings.ts';
import { textOf } from '../../rules/text.ts';
import { asList, asRecord, numberOr } from '../../rules/values.ts';
import { type LanguageChoice, translated } from '../lib/translated.ts';
import type { Actions } from './actions.ts';
import { parseRecord } from './columns.ts';
import type { Connection } from './connection.ts';
import type { FlagFinder } from './flags.ts';
import { OVERLAY_PROFILE_LIMIT, type OverlayProfiles } from './overlay-profiles.ts';
import type { Roulettes } from './roulettes.ts';
import type { SetRows } from './set-rows.ts';

/** Sets made from others. Each comes whole or not at all. */
export interface SetCopies {
  /** Gives the new id; null when there is no such set. */
  copyActionSet(setId: number, userId?: unknown): number | null;
  /** A set from a share code, whose parts are already read and bounded; gives its id. */
  importActionSet(
    userId: unknown,
    name: unknown,
    presetId: unknown,
    actions: unknown,
    categoryName?: unknown,
    templateName?: unknown,
    categoryIconUrl?: unknown,
    smartbarItems?: unknown,
    overlays?: unknown,
    activeOverlayIndex?: unknown,
    roulettes?: unknown,
  ): number;
}

export function createSetCopies(
  connection: Connection,
  rows: SetRows,
  db: Actions & FlagFinder & Roulettes & OverlayProfiles,
  language: LanguageChoice,
): SetCopies {
  // Rows are copied within SQLite: so they stay as stored, with what this version doesn't know.
  const copySet = connection.prepare<[string, number]>(
    `INSERT INTO sets (name, template_id, category_id, server_spec, category_name, template_name, category_icon_url)
     SELECT replace(?, '{x}', name), template_id, category_id, server_spec, category_name, template_name, category_icon_url
     FROM sets WHERE id = ?`,
  );
  const actionParams = connection.prepare<[number], { id: number; remote_id: string | null; params_json: string }>(
    'SELECT id, remote_id, params_json FROM actions WHERE set_id = ? AND deleted_at IS NULL ORDER BY sort_order, id',
  );
  const setParams = connection.prepare<[string, number]>('UPDATE actions SET params_json = ? WHERE id = ?');
  const copyAction = connection.prepare<{ id: number; setId: number; params: string; place: number }>(
    `INSERT INTO actions (set_id, params_json, sort_order, name, platform, trigger_json, device, description,
       repeat_count, interval_ms, delay_ms, action_image, audio_file, audio, flag_id, enabled)
     SELECT @setId, @params, @place, name, platform, trigger_json, device, description,
       repeat_count, interval_ms, delay_ms, action_image, audio_file, audio, flag_id, enabled
     FROM actions WHERE id = @id`,
  );
  const copyProfile = connection.prepare<[number, number]>(
    'INSERT INTO overlay_profiles (set_id, name, settings) SELECT ?, name, settings FROM overlay_profiles WHERE id = ?',
  );

  return {
    copyActionSet: connection.transaction((sourceId) => {
      const { changes, lastInsertRowid } = copySet.run(translated(language, '{x} のコピー'), sourceId);
      if (!changes) return null;
      const setId = Number(lastInsertRowid);

      const roulettes = new Map<string, number>();
      for (const { id, name, color, mode, display, items } of db.getRoulettesForSet(sourceId)) {
        const copy = db.createRoulette(setId, name, color);
        db.setRouletteItems(copy, mode, display, items);
        db.setRouletteGifts(copy, db.getRouletteGifts(id));
        roulettes.set(String(id), copy);
      }
      const rules = new Map<string, number>();
      for (const [index, { id, remote_id, params_json: params }] of actionParams.all(sourceId).entries()) {
        const copy = copyAction.run({ id, setId, params, place: index + 1 }).lastInsertRowid;
        rules.set(remote_id ?? String(id), Number(copy));
      }
      // Only now each rule's copy has its id.
      for (const { id, params_json } of actionParams.all(setId)) {
        const params = withCopies(params_json, { roulettes, rules });
        if (params !== params_json) setParams.run(params, id);
      }
      const active = db.getActiveOverlayProfileId(sourceId);
      for (const { id } of db.getOverlayProfiles(sourceId)) {
        const copy = Number(copyProfile.run(setId, id).lastInsertRowid);
        if (id === active) db.setActiveOverlayProfileId(setId, copy);
      }
      return setId;
    }),

    importActionSet: connection.transaction(
      (
        userId,
        name,
        _presetId,
        actions,
        categoryName,
        templateName,
        categoryIconUrl,
        smartbarItems,
        overlays,
        activeOverlayIndex = 0,
        roulettes,
      ) => {
        const setId = rows.addSetRow(name, { categoryName, templateName, categoryIconUrl });

        const rouletteIds = asList(roulettes).map((entry) => {
          const { name, color, gifts, mode, display, items } = asRecord(entry);
          const id = db.createRoulette(setId, name, color);
          db.setRouletteGifts(id, gifts);
          if (rouletteModeOf(mode) === 'items') db.setRouletteItems(id, mode, display, items);
          return id;
        });
        for (const action of asList(actions).map(asRecord)) {
          const id = db.saveActionV2(userId, {
            ...action,
            id: null,
            setId,
            insertAfterId: null,
            steps: withImportedRoulettes(action.steps, rouletteIds),
            flagId: db.findOrCreateFlagByName(action.flagName, action.flagColor),
          });
          if (id && action.enabled === false) db.setActionEnabled(id, false);
        }

        const slots = asList(overlays).slice(0, OVERLAY_PROFILE_LIMIT).map(asRecord);
        if (slots.length) {
          const ids = slots.map((slot, index) =>
            db.createOverlayProfile(
              setId,
              slot.name || translated(language, '枠{num}', { num: index + 1 }),
              slot.settings,
            ),
          );
          db.setActiveOverlayProfileId(setId, ids[numberOr(activeOverlayIndex, 0)] ?? ids[0] ?? null);
        } else {
          // Codes from before there were slots carry only the smart bar's items.
          const changed = Array.isArray(smartbarItems) ? { smartbarItems } : {};
          db.createDefaultOverlayProfiles(setId, { ...DEFAULT_OVERLAY_SETTINGS, ...changed });
        }
        return setId;
      },
    ),
  };
}

/** By the ids that steps name them by. */
type Copies = Readonly<Record<'roulettes' | 'rules', ReadonlyMap<string, number>>>;

/** Steps name roulettes of their own set, and rules that a wheel or a gacha sets off: the copy's must name the copies. */
function withCopies(paramsJson: string, { roulettes, rules }: Copies): string {
  const params = parseRecord(paramsJson);
  let changed = false;
  const steps = asList(params.steps).map((step) => {
    const { type, rouletteTagId, hits } = asRecord(step);
    const namesRoulette = type === 'roulette' && rouletteTagId != null;
    if (!namesRoulette && !Array.isArray(hits)) return step;
    changed = true;
    return {
      ...asRecord(step),
      ...(namesRoulette && { rouletteTagId: roulettes.get(textOf(rouletteTagId)) ?? null }),
      ...(Array.isArray(hits) && { hits: hits.map((hit) => withCopiedRule(hit, rules)) }),
    };
  });
  return changed ? JSON.stringify({ ...params, steps }) : paramsJson;
}

function withCopiedRule(hit: unknown, rules: Copies['rules']): unknown {
  const { k, a } = asRecord(hit);
  const copy = k === 'action' ? rules.get(textOf(a ?? '')) : undefined;
  return copy === undefined ? hit : { ...asRecord(hit), a: copy };
}

/** A share code names a roulette by its position in the code. */
function withImportedRoulettes(steps: unknown, rouletteIds: readonly number[]): unknown {
  if (!Array.isArray(steps)) return steps;
  return steps.map((step) => {
    const { type, tagIndex, seconds } = asRecord(step);
    return type === 'roulette' ? { type, rouletteTagId: rouletteIds[numberOr(tagIndex, -1)] ?? null, seconds } : step;
  });
}
