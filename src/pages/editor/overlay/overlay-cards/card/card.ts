import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { CardDefinition, CardField, CardValues } from '../../../../../rules/overlay/card-definition.ts';
import type { OverlayKind } from '../../../../../rules/overlay/catalogue/kinds.ts';
import { ovById } from '../../../../../rules/overlay/catalogue/shelves.ts';
import { asRecord } from '../../../../../rules/values.ts';
import { noteRead } from '../../../saving/line.ts';
import { ask, tell } from '../../../saving/request.ts';
import { registerSave } from '../../../saving/save-gate.ts';
import { createSavedRecord } from '../../../saving/saved-record.ts';
import type { SaveStateValue } from '../../../ui/index.ts';
import { leaveWithHits, saveWithHits } from '../draws/hits.ts';
import { marksIn } from '../draws/item-marks.ts';
import { readDefinition } from './definition.ts';
import { noteChange } from './last-change.ts';

/**
 * How one overlay is set up. There is one for each kind, as long as the page lives, and whoever shows or changes a setting
 * of the kind does it here: its card, the set's page, a rule that draws from it.
 */
export interface OverlayCard {
  readonly kind: OverlayKind;
  /** Null until the overlay has said what settings it has. */
  readonly definition: ReadonlySignal<CardDefinition | null>;
  /** Only what was stored or changed. `settingOf` gives what holds. */
  readonly values: ReadonlySignal<CardValues>;
  readonly state: ReadonlySignal<SaveStateValue>;
  /** Nothing is known of its settings: they can't be shown. */
  readonly hasNoForm: ReadonlySignal<boolean>;
  /** What is stored is known. Until then a change is only tried out. */
  readonly savesChanges: ReadonlySignal<boolean>;
  /** Both reads have ended, however: the form doesn't jump any more. */
  readonly isRead: ReadonlySignal<boolean>;
  /** Also for news from elsewhere. What isn't saved yet stays. */
  read(): Promise<void>;
  /** Saves now what isn't saved yet. True when all of it is. */
  flush(): Promise<boolean>;
  /** In the preview at once, saved after a pause. */
  change(key: string, value: unknown): void;
  /** Back to what the overlay began with, saved at once. */
  reset(): Promise<void>;
  /** Says what else was refused or done, until the next change. */
  fail(message: string): void;
  done(message: string): void;
}

const PAUSE_MS = 400;
const FAILED = '保存できませんでした';
const UNREAD = '設定を読み込めませんでした（触っても保存しません）';
const LEFT_OUT = '設定を読み込めていないため保存を見送りました';

const cards = new Map<string, OverlayCard>();

/** For a kind of the catalogue. */
export function overlayCard(id: string): OverlayCard | null {
  const kind = ovById(id);
  if (!kind) return null;
  const card = cards.get(id) ?? createCard(kind);
  cards.set(id, card);
  return card;
}

/** The value of a setting, stored or as it begins. */
export function settingOf({ definition, values }: OverlayCard, key: string): unknown {
  return settingIn(values.value, definition.value?.settings ?? [], key);
}

export function settingIn(values: CardValues, fields: readonly CardField[], key: string): unknown {
  return values[key] ?? fields.find(({ k }) => k === key)?.def;
}

function createCard(kind: OverlayKind): OverlayCard {
  const path = `/api/web/overlays/${kind.id}`;
  const write = async (settings: CardValues, keepalive = false) => {
    const answer = await tell('PUT', path, { body: { settings }, keepalive });
    // Whether it was taken is all that the site says.
    return answer.ok ? { ...answer, data: settings } : answer;
  };
  /** As the site has it. What says the same stays the same object. */
  let stored: CardValues = {};
  const record = createSavedRecord<CardValues>({
    pauseMs: PAUSE_MS,
    async read() {
      const answer = await ask('GET', path);
      if (!answer.ok) return answer;
      // One that was never saved has none.
      const told = Object.entries(asRecord(answer.data.settings));
      const isKnown = (key: string, value: unknown) => JSON.stringify(stored[key]) === JSON.stringify(value);
      stored = Object.fromEntries(told.map(([key, value]) => [key, isKnown(key, value) ? stored[key] : value]));
      return { ...answer, data: stored };
    },
    async save(settings, { keepalive }) {
      const lists = marksIn(definition.peek()?.settings ?? [], stored, settings);
      const saveCard = () => write(settings, keepalive);
      const answer = await (lists ? (keepalive ? leaveWithHits : saveWithHits)(lists, saveCard) : saveCard());
      if (answer.ok) stored = settings;
      return answer;
    },
    tellUnsaved: () => FAILED,
  });
  registerSave(record.flush, record.leave);

  const definition = signal<CardDefinition | null>(null);
  const hasEnded = signal(false);
  /** What is tried out on a card whose settings couldn't be read. It is never saved over them. */
  const tried = signal<CardValues | null>(null);
  const word = signal<SaveStateValue | null>(null);
  let asking: Promise<void> | null = null;

  /** Until it has answered once. */
  async function askDefinition() {
    if (!definition.peek()) definition.value = await readDefinition(kind);
    noteRead(askDefinition, { ok: definition.peek() !== null, status: 0 });
    asking = null;
  }

  const card: OverlayCard = {
    kind,
    definition,
    values: computed(() => record.value.value ?? tried.value ?? {}),
    state: computed(() => {
      if (word.value) return word.value;
      if (record.value.value || !hasEnded.value) return record.state.value;
      return { is: 'refused', message: tried.value ? LEFT_OUT : UNREAD };
    }),
    hasNoForm: computed(() => hasEnded.value && !definition.value),
    savesChanges: computed(() => record.value.value !== null),
    isRead: hasEnded,
    async read() {
      asking ??= askDefinition();
      await Promise.all([record.read(), asking]);
      hasEnded.value = true;
    },
    flush: record.flush,
    change(key, value) {
      word.value = null;
      if (record.change({ [key]: value })) noteChange(kind.id, record);
      else tried.value = { ...tried.value, [key]: value };
    },
    async reset() {
      const fields = definition.value?.settings;
      // Without the definition the defaults aren't known.
      if (!fields) return;
      // Copies, so that no list of the overlay itself is ever changed.
      const defaults = fields.map(({ k, def }) => [k, def === undefined ? def : JSON.parse(JSON.stringify(def))]);
      const left = Object.keys(record.value.value ?? {}).map((key) => [key, undefined]);
      const settings: CardValues = Object.fromEntries([...left, ...defaults]);
      word.value = null;
      // What was typed just before is a step of its own.
      void record.flush();
      if (record.change(settings)) {
        noteChange(kind.id, record);
        await record.flush();
        return;
      }
      tried.value = settings;
      if (!(await write(settings)).ok) card.fail(FAILED);
      // What was changed since is no trial any more.
      else if (await record.read()) record.change(tried.value);
    },
    fail(message) {
      word.value = { is: 'failed', message };
    },
    done(message) {
      word.value = { is: 'done', message };
    },
  };
  return card;
}
