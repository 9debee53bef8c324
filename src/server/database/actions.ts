import type { Action, ActionSound, Step, Steps } from '../../rules/records.ts';
import { cutText, textOf } from '../../rules/text.ts';
import { asList, asRecord, clamp, countOf, numberOr } from '../../rules/values.ts';
import { parseRecord, textOrNull } from './columns.ts';
import type { Connection } from './connection.ts';
import type { SetRows } from './set-rows.ts';

/** The rules of the sets. Deleted ones are not found. */
export interface Actions {
  /** In the order in which they run and are listed; those that are off too. All callers share the one list. */
  getActionsForSet(setId: number): readonly Action[];
  getActionById(id: number): Action | null;
  /**
   * With an id, replaces what the rule holds, so that a missing field gets its default; its place in the set and its
   * switch stay. Without one, adds a rule to the set. Gives the id, or null when there is no set to add to.
   */
  saveActionV2(userId: unknown, action: ActionDraft): number | null;
  deleteActionV2(id: number, userId?: unknown): void;
  reorderActionsV2(userId: unknown, orderedIds: unknown): void;
  setActionEnabled(id: number, enabled: boolean): void;
  /** The pictures of all rules as stored, of deleted ones too. */
  getAllActionImagesRaw(): { id: number; action_image: string }[];
  updateActionImage(id: number, address: string | null): void;
}

/** What a rule does, as editors, share codes and the member site send it. */
export type ActionBody = Readonly<
  Partial<
    Record<'steps' | 'commands' | 'goalDelta' | 'selection' | 'showName' | 'showFirework' | 'listHidden', unknown>
  >
>;

export type ActionDraft = ActionBody &
  Readonly<{
    /** None for a new rule. */
    id?: number | null;
    setId?: number | null;
    /** A new rule comes right after this one of the same set, else at the end. */
    insertAfterId?: unknown;
    name?: unknown;
    platform?: unknown;
    triggerType?: unknown;
    triggerData?: unknown;
    device?: unknown;
    description?: unknown;
    repeatCount?: unknown;
    intervalMs?: unknown;
    delayMs?: unknown;
    actionImage?: unknown;
    audioFile?: unknown;
    audio?: unknown;
    flagId?: unknown;
  }>;

interface ActionRow {
  id: number;
  set_id: number;
  name: string;
  trigger_json: string;
  device: string | null;
  params_json: string;
  description: string;
  repeat_count: number;
  interval_ms: number;
  delay_ms: number;
  action_image: string | null;
  audio_file: string | null;
  audio: string | null;
  sort_order: number;
  flag_id: number | null;
  enabled: number;
}

export function createActions(connection: Connection, { touchSet }: SetRows): Actions {
  const columns = Object.keys(columnsOf({}));
  const act = {
    forSet: connection.prepare<[number], ActionRow>(
      'SELECT * FROM actions WHERE set_id = ? AND deleted_at IS NULL ORDER BY sort_order, id',
    ),
    byId: connection.prepare<[number], ActionRow>('SELECT * FROM actions WHERE id = ? AND deleted_at IS NULL'),
    insert: connection.prepare(
      `INSERT INTO actions (set_id, sort_order, ${columns})
       VALUES (@set_id, @sort_order, ${columns.map((column) => `@${column}`)})`,
    ),
    update: connection
      .prepare<[object], number>(
        `UPDATE actions SET ${columns.map((column) => `${column} = @${column}`)} WHERE id = @id RETURNING set_id`,
      )
      .pluck(),
    softDelete: connection
      .prepare<[number], number>(
        "UPDATE actions SET deleted_at = datetime('now','localtime') WHERE id = ? RETURNING set_id",
      )
      .pluck(),
    // Deleted rows keep their places, so these three count them.
    order: connection
      .prepare<[number, number], number>('SELECT sort_order FROM actions WHERE id = ? AND set_id = ?')
      .pluck(),
    maxOrderSet: connection
      .prepare<[number], number>('SELECT coalesce(max(sort_order), 0) FROM actions WHERE set_id = ?')
      .pluck(),
    shiftAfter: connection.prepare<[number, number]>(
      'UPDATE actions SET sort_order = sort_order + 1 WHERE set_id = ? AND sort_order > ?',
    ),
    setOrder: connection
      .prepare<[number, number], number>('UPDATE actions SET sort_order = ? WHERE id = ? RETURNING set_id')
      .pluck(),
    setEnabled: connection.prepare<[number, number]>('UPDATE actions SET enabled = ? WHERE id = ?'),
    images: connection.prepare<[], { id: number; action_image: string }>(
      'SELECT id, action_image FROM actions WHERE action_image IS NOT NULL',
    ),
    setImage: connection.prepare<[string | null, number]>('UPDATE actions SET action_image = ? WHERE id = ?'),
  };
  const kept = keepUntilChanged(connection, (setId) => act.forSet.all(setId).map(parseAction));

  return {
    getActionsForSet: kept,
    getActionById(id) {
      const row = act.byId.get(id);
      return row ? parseAction(row) : null;
    },
    saveActionV2: connection.transaction((_userId, action) => {
      const { id, setId } = action;
      if (id) {
        touchSet(act.update.get({ ...columnsOf(action), id }));
        return id;
      }
      if (!setId) {
        console.warn('[DB] saveActionV2: setId が無いため保存をスキップしました');
        return null;
      }
      const before = act.order.get(integerOf(action.insertAfterId), setId);
      if (before !== undefined) act.shiftAfter.run(setId, before);
      const place = (before ?? act.maxOrderSet.get(setId) ?? 0) + 1;
      const { lastInsertRowid } = act.insert.run({ ...columnsOf(action), set_id: setId, sort_order: place });
      touchSet(setId);
      return Number(lastInsertRowid);
    }),
    deleteActionV2: connection.transaction((id) => {
      touchSet(act.softDelete.get(id));
    }),
    reorderActionsV2: connection.transaction((_userId, orderedIds) => {
      const sets = asList(orderedIds).map((id, place) => act.setOrder.get(place, Number(id)));
      touchSet(sets[0]);
    }),
    setActionEnabled(id, enabled) {
      act.setEnabled.run(enabled ? 1 : 0, id);
    },
    getAllActionImagesRaw: () => act.images.all(),
    updateActionImage(id, address) {
      act.setImage.run(address, id);
    },
  };
}

/**
 * Every live event asks for the rules of a set, and reading them costs more than all else that it does. So they are
 * kept until a rule of the set changes, whoever changes it.
 */
function keepUntilChanged(connection: Connection, read: (setId: number) => readonly Action[]) {
  const kept = new Map<number, readonly Action[]>();
  // Temporary triggers see every write of this connection, a cascade too, and are not part of the file.
  connection.function('forget_kept_rules', (setId: number) => {
    kept.delete(setId);
    return null;
  });
  for (const [write, rows] of Object.entries({ INSERT: ['NEW'], UPDATE: ['OLD', 'NEW'], DELETE: ['OLD'] })) {
    const forget = rows.map((row) => `SELECT forget_kept_rules(${row}.set_id);`).join(' ');
    connection.exec(`CREATE TEMP TRIGGER forget_at_${write} AFTER ${write} ON main.actions BEGIN ${forget} END`);
  }
  // Changes with every write of another connection, such as a second server that repairs the file as it starts.
  const version = connection.prepare<[], number>('PRAGMA data_version').pluck();
  let seen = version.get();

  return (setId: number): readonly Action[] => {
    const now = version.get();
    if (now !== seen) kept.clear();
    seen = now;
    const rules = kept.get(setId) ?? read(setId);
    // What a transaction has written may yet be undone.
    if (!connection.inTransaction) kept.set(setId, rules);
    return rules;
  };
}

/** The columns that saving writes. */
function columnsOf(action: ActionDraft) {
  const device = textOf(action.device || 'minecraft');
  const sound = soundOf(action.audio);
  return {
    name: textOf(action.name ?? ''),
    platform: textOrNull(action.platform),
    trigger_json: JSON.stringify({ type: action.triggerType || 'gift', data: action.triggerData ?? {} }),
    device,
    params_json: buildParamsJson(device, action),
    description: cutText(textOf(action.description ?? ''), 500),
    repeat_count: countOf(action.repeatCount),
    interval_ms: numberOr(action.intervalMs, 0),
    delay_ms: numberOr(action.delayMs, 0),
    action_image: textOrNull(action.actionImage),
    audio_file: textOrNull(action.audioFile),
    audio: sound && JSON.stringify(sound),
    flag_id: integerOf(action.flagId) || null,
  };
}

/** The one writer of `params_json`, for the site pull too. */
export function buildParamsJson(device: string, source: ActionBody): string {
  return JSON.stringify({
    ...bodyOf(device, source),
    showName: source.showName !== false,
    showFirework: source.showFirework !== false,
    ...(source.listHidden === true && { listHidden: true }),
  });
}

function bodyOf(device: string, { steps, commands, goalDelta, selection }: ActionBody) {
  switch (device) {
    case 'switchbot':
    case 'pavlok':
      return { steps: asList(steps) };
    case 'goal-adjust':
      return { goalDelta: numberOr(goalDelta, 0) };
    case 'gtav':
      return { selection: selection ?? null };
    default:
      return Array.isArray(steps) ? { steps } : { commands: asList(commands) };
  }
}

/** Never throws: one unreadable row would silence every rule of its set. */
function parseAction(row: ActionRow): Action {
  const trigger = parseRecord(row.trigger_json);
  const body = parseRecord(row.params_json);
  const device = row.device || 'minecraft';
  const { commands, ...rest } = parseParams(device, body);
  return {
    id: row.id,
    name: row.name,
    triggerType: textOf(trigger.type || 'gift'),
    triggerData: asRecord(trigger.data),
    actionImage: row.action_image,
    repeatCount: row.repeat_count,
    intervalMs: row.interval_ms,
    delayMs: row.delay_ms,
    multiplier: 1,
    commands,
    audioFile: row.audio_file || null,
    audio: row.audio ? soundOf(parseRecord(row.audio)) : null,
    sortOrder: row.sort_order,
    setId: row.set_id,
    actionType: 'rcon',
    device,
    description: row.description,
    flagId: row.flag_id,
    showName: body.showName !== false,
    showFirework: body.showFirework !== false,
    enabled: row.enabled !== 0,
    ...(body.listHidden === true && { listHidden: true }),
    ...rest,
  };
}

/** Stored steps always come back whole, whatever the device, so that no reader loses them by saving the rule again. */
function parseParams(device: string, body: ActionBody): Pick<Action, 'commands' | 'steps' | 'goalDelta' | 'selection'> {
  if (device === 'goal-adjust') return { commands: [], goalDelta: numberOr(body.goalDelta, 0) };
  if (device === 'gtav') return { commands: [], selection: body.selection ?? null };
  if (device === 'switchbot') return { commands: [], steps: asList(body.steps) as Steps };
  if (!Array.isArray(body.steps)) return { commands: asList(body.commands).map(commandText) };
  const steps: Steps = body.steps;
  const isCommand = (step: Step | null) => step?.type === 'command';
  return { commands: steps.filter(isCommand).map((step) => commandText(step?.command)), steps };
}

function commandText(command: unknown): string {
  return textOf(command ?? '');
}

/** Null when there is nothing to play. */
function soundOf(raw: unknown): ActionSound | null {
  const sound = asRecord(raw);
  const [url, file] = [sound.url, sound.file].map((place) => (typeof place === 'string' && place ? place : null));
  if (!url && !file) return null;
  return {
    url: url ?? null,
    file: file ?? null,
    name: cutText(textOf(sound.name ?? ''), 100),
    volume: soundVolume(sound.volume),
    kind: textOf(sound.kind || 'local'),
  };
}

/** 0 is a choice, silence; only what can't be read is full volume. */
export function soundVolume(value: unknown): number {
  return clamp(Math.round(value === '' ? 100 : numberOr(value, 100)), 0, 100);
}

/** 0 for what is no number. */
function integerOf(value: unknown): number {
  return Math.trunc(numberOr(value, 0));
}
