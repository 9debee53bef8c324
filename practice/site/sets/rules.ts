import type { Express, Response } from 'express';
import type { WebAction, WebActionSave } from '../../../src/rules/editor/rules.ts';
import { webActionOf } from '../../../src/rules/editor/web-action.ts';
import type { Step } from '../../../src/rules/records.ts';
import { deviceOfSteps, isDevice } from '../../../src/rules/steps.ts';
import { asRecord } from '../../../src/rules/values.ts';
import { notFound } from '../answers.ts';
import type { SiteRow, StreamerData } from '../data/streamer-data.ts';
import { gameMessage } from '../games/send-games.ts';

/** A set's rules, as the editor lists and changes them. */
export function mountRules(app: Express, data: StreamerData): void {
  const rulesOf = (setId: unknown) =>
    data
      .rows('actions')
      .filter(({ set_id }) => String(set_id) === String(setId))
      .sort((a, b) => Number(a.sort_order) - Number(b.sort_order));

  app.get('/api/web/actions', ({ query: { setId } }, response) => {
    response.json({ actions: rulesOf(setId).map(ruleOf) });
  });

  app.post('/api/web/actions', ({ body }, response) => {
    const id = body.id ?? data.newId('actions');
    const stored = data.rows('actions').find((row) => row.id === id);
    if (!stored && (body.id || !data.rows('sets').some((set) => set.id === Number(body.setId))))
      return notFound(response);
    const last = rulesOf(body.setId).at(-1);
    const row = stored ?? { id, set_id: Number(body.setId), sort_order: Number(last?.sort_order ?? 0) + 1, enabled: 1 };
    data.save('actions', { ...row, ...changesOf(row, body) });
    const saved = data.rows('actions').find((one) => one.id === id) ?? row;
    const isUnset = ({ target, type, deviceId }: Step) => target === 'switchbot' && type === 'command' && !deviceId;
    const needsDevice = (body.steps ?? []).filter(isUnset).length;
    response.json({ action: ruleOf(saved), ...(needsDevice > 0 && { needsDevice }) });
  });

  app.post('/api/web/actions/reorder', ({ body: { ids } }, response) => {
    for (const [place, id] of ids.entries()) data.save('actions', { id, sort_order: place + 1 });
    response.json({ success: true });
  });

  const changeRule = (id: string, response: Response, change: (row: SiteRow) => void) => {
    const row = data.rows('actions').find((one) => String(one.id) === id);
    if (!row) return notFound(response);
    change(row);
    response.json({ success: true });
  };
  const setParam = ({ id, params_json }: SiteRow, params: SiteRow) =>
    data.save('actions', { id, params_json: { ...asRecord(params_json), ...params } });

  app.delete('/api/web/actions/:id', ({ params: { id } }, response) =>
    changeRule(id, response, (row) => data.remove('actions', row)),
  );
  app.post('/api/web/actions/:id/flag', ({ params: { id }, body: { flagId } }, response) =>
    changeRule(id, response, (row) => setParam(row, { flagId })),
  );
  app.post('/api/web/actions/:id/list-hidden', ({ params: { id }, body: { hidden } }, response) =>
    changeRule(id, response, (row) => setParam(row, { listHidden: hidden })),
  );
}

/** The program gets a rule's row; the editor's page gets this. */
export function ruleOf(row: SiteRow): WebAction {
  const { type, data } = asRecord(row.trigger_json);
  const { interval_ms: intervalMs, delay_ms: delayMs, ...params } = asRecord(row.params_json);
  const { id, name, repeat_count: repeatCount, device, enabled } = row;
  return webActionOf({
    id,
    name,
    triggerType: type,
    triggerData: data,
    repeatCount,
    device,
    enabled,
    intervalMs,
    delayMs,
    ...params,
  });
}

/** What a save changes of a row. */
function changesOf(row: SiteRow, sent: WebActionSave): SiteRow {
  const { name, repeatCount, enabled, triggerType, triggerData, device, steps } = sent;
  const trigger = asRecord(row.trigger_json);
  const params = {
    description: sent.description,
    delay_ms: sent.delayMs,
    interval_ms: sent.intervalMs,
    showName: sent.showName,
    showFirework: sent.showFirework,
    commands: sent.commands,
    steps: steps?.map((step) => step && withMessage(step)),
    image: sent.clearImage ? null : sent.image,
    sound: sent.clearSound ? null : sent.sound,
  };
  return given({
    name,
    enabled,
    repeat_count: repeatCount,
    trigger_json: { type: triggerType ?? trigger.type ?? 'gift', data: triggerData ?? asRecord(trigger.data) },
    device: device && isDevice(device) ? device : steps && deviceOfSteps(steps),
    params_json: { ...asRecord(row.params_json), ...given(params) },
  });
}

/** Where a game listens, and what it is told, is the site's matter. */
function withMessage(step: Step): Step {
  const { url, body, web, ...rest } = step;
  if (step.type === 'webgame') return { ...rest, web: true };
  return step.type === 'game' ? { ...rest, ...gameMessage(step) } : step;
}

function given(fields: SiteRow): SiteRow {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined));
}
