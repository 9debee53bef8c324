/*
 * Lists the rules of one set in their sort order and turns each stored row into the record that
 * the editor works with.
 */
import type { Express } from 'express';
import type { WebAction } from '../../src/rules/editor-records.ts';
import { asRecord } from '../../src/rules/values.ts';
import { webActionOf } from '../../src/rules/web-action.ts';
import type { SiteRow, StreamerData } from './streamer-data.ts';

/** A set's rules, as the editor lists them. */
export function mountRules(app: Express, data: StreamerData): void {
  // The query's id is text, so set_id is made text too. Without a setId nothing matches and the
  // list is empty.
  app.get('/api/web/actions', ({ query: { setId } }, response) => {
    const rules = data.rows('actions').filter(({ set_id }) => String(set_id) === setId);
    response.json({ actions: rules.sort((a, b) => Number(a.sort_order) - Number(b.sort_order)).map(ruleOf) });
  });
}

/** The program gets a rule's row; the editor's page gets this. */
export function ruleOf(row: SiteRow): WebAction {
  const { type, data } = asRecord(row.trigger_json);
  // The params are spread last in the call below, so one that shares a name with a field above it,
  // such as delayMs, wins over it.
  const params = asRecord(row.params_json);
  return webActionOf({
    id: row.id,
    name: row.name,
    triggerType: type,
    triggerData: data,
    repeatCount: row.repeat_count,
    device: row.device,
    enabled: row.enabled,
    intervalMs: params.interval_ms,
    delayMs: params.delay_ms,
    ...params,
  });
}
