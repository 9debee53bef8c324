import type { Express } from 'express';
import { normalizeSetSettings } from '../../../src/rules/overlay/overlay-settings.ts';
import { type ParsedSet, parseShareCode } from '../../../src/server/sets/share-codes/read.ts';
import { type SharedSet, writeShareCode } from '../../../src/server/sets/share-codes/write.ts';
import { firstSlots, notFound } from '../answers.ts';
import { saveSlots } from '../data/first-evening.ts';
import type { SiteRow, StreamerData } from '../data/streamer-data.ts';
import { ruleOf } from './rules.ts';
import { addSet } from './set-list.ts';

/** Whole sets as texts, on the same data as everything else. The program reads and writes the same texts. */
export function mountShareCodes(app: Express, data: StreamerData): void {
  app.get('/api/web/sets/:id/export-code', ({ params: { id } }, response) => {
    const set = data.rows('sets').find((row) => String(row.id) === id);
    if (!set) return notFound(response);
    response.json(writeShareCode(sharedSet(data, set)));
  });

  app.post('/api/web/sets/import-code', (request, response) => {
    try {
      const parsed = parseShareCode(request.body.code);
      const { id, name } = storeSet(data, parsed, firstSlots(request));
      response.json({ setId: id, name, droppedImages: 0, droppedActions: parsed.droppedActions });
    } catch (error) {
      response.status(400).json({ error: 'invalid code', message: (error as Error).message });
    }
  });
}

function sharedSet(data: StreamerData, set: SiteRow): SharedSet {
  const partsOf = (table: 'actions' | 'overlay_settings' | 'roulettes') =>
    data.rows(table).filter(({ set_id }) => set_id === set.id);
  const slots = partsOf('overlay_settings').map(({ slot, name, settings }) => {
    return { id: Number(slot) + 1, name, settings: normalizeSetSettings(settings) };
  });
  const rules = partsOf('actions').sort((a, b) => Number(a.sort_order) - Number(b.sort_order));
  return {
    set: {
      name: set.name,
      categoryName: set.category_name,
      templateName: set.template_name,
      categoryIconUrl: set.category_icon_url,
      sourceTemplateId: set.source_template_id,
    },
    // What the site doesn't keep.
    serverSpec: null,
    actions: rules.map((row) => {
      const { image, sound, enabled, ...rule } = ruleOf(row);
      return { ...rule, actionImage: image, audio: sound, enabled: enabled !== 0 };
    }),
    flags: data.rows('flags'),
    roulettes: partsOf('roulettes').map((row) => ({ gifts: [], ...row })),
    overlays: slots,
    activeOverlayId: Number(set.active_overlay_slot ?? 0) + 1,
  } as unknown as SharedSet;
}

function storeSet(data: StreamerData, parsed: ParsedSet, slots: string[]): SiteRow {
  const { name, overlays, activeOverlayIndex, roulettes, actions } = parsed;
  const set = addSet(data, {
    name,
    category_name: parsed.categoryName,
    game_name: parsed.categoryName,
    template_name: parsed.templateName,
    category_icon_url: parsed.categoryIconUrl,
    source_template_id: parsed.sourceTemplateId,
    active_overlay_slot: activeOverlayIndex,
  });
  saveSlots(data, Number(set.id), {}, slots);
  for (const [slot, looks] of (overlays ?? []).entries()) {
    data.save('overlay_settings', { set_id: set.id, slot, ...looks });
  }
  const rouletteIds = (roulettes ?? []).map((roulette, place) => {
    const id = data.newId('roulettes');
    data.save('roulettes', { id, set_id: set.id, sort_order: place + 1, ...roulette });
    return id;
  });
  for (const [place, rule] of actions.entries()) {
    const { triggerType, triggerData, device, repeatCount, enabled, ...rest } = rule;
    const steps = rule.steps?.map(({ tagIndex, ...step }) => {
      return step.type === 'roulette' ? { ...step, rouletteTagId: rouletteIds[Number(tagIndex)] ?? null } : step;
    });
    data.save('actions', {
      id: data.newId('actions'),
      set_id: set.id,
      name: rule.name,
      platform: 'tiktok',
      trigger_json: { type: triggerType, data: triggerData },
      device,
      repeat_count: repeatCount,
      sort_order: place + 1,
      enabled: enabled ? 1 : 0,
      params_json: {
        ...(steps ? { steps } : { commands: rest.commands }),
        description: rest.description,
        image: rest.actionImage,
        sound: rest.audio,
        interval_ms: rest.intervalMs,
        delay_ms: rest.delayMs,
        showName: rest.showName,
        showFirework: rest.showFirework,
        flagId: flagNamed(data, rest.flagName, rest.flagColor),
      },
    });
  }
  return set;
}

function flagNamed(data: StreamerData, name?: string, color?: string): unknown {
  if (!name) return null;
  const known = data.rows('flags').find((flag) => flag.name === name);
  if (known) return known.id;
  const id = data.newId('flags');
  data.save('flags', { id, name, color, sort_order: data.rows('flags').length + 1 });
  return id;
}
