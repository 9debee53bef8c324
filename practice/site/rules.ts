import type { Express } from 'express';
import type { WebAction } from '../../src/rules/editor-records.ts';
import { asRecord } from '../../src/rules/values.ts';
import type { SiteRow, StreamerData } from './streamer-data.ts';

/** A set's rules, as the editor lists them. */
export function mountRules(app: Express, data: StreamerData): void {
  app.get('/api/web/actions', ({ query: { setId } }, response) => {
    const rules = data.rows('actions').filter(({ set_id }) => String(set_id) === setId);
    response.json({ actions: rules.sort((a, b) => Number(a.sort_order) - Number(b.sort_order)).map(ruleOf) });
  });
}

/** The program gets a rule's row; the editor's page gets this. */
export function ruleOf(row: SiteRow): WebAction {
  const { type, data } = asRecord(row.trigger_json);
  const { steps, flagId, image, sound, showName, showFirework, listHidden, description } = asRecord(row.params_json);
  return {
    id: row.id,
    name: row.name,
    triggerType: type,
    triggerData: asRecord(data),
    actionImage: image ?? null,
    audio: sound ?? null,
    repeatCount: row.repeat_count,
    intervalMs: asRecord(row.params_json).interval_ms ?? 0,
    delayMs: asRecord(row.params_json).delay_ms ?? 0,
    device: row.device,
    description: description ?? '',
    flagId: flagId ?? null,
    showName: showName ?? true,
    showFirework: showFirework ?? true,
    enabled: row.enabled,
    steps,
    ...(listHidden === true && { listHidden }),
  } as WebAction;
}
