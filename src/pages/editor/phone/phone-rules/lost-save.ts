import type { StoredRule } from '../../../../rules/editor/browser-games.ts';
import { asRecord } from '../../../../rules/values.ts';
import { isLongAgo } from '../../saving/unsaved.ts';
import { changed, isOfEffect, type PhoneRule, type RuleChange } from './rule-changes.ts';

/** A save whose answer nobody has heard. Perhaps it did arrive, and others have gone on from there since. */
export interface LostSave {
  changes: readonly RuleChange[];
  /** What the site had when it went out. */
  before: readonly PhoneRule[];
  /** When it was on its way, if its page has ended since. */
  sentAt?: number;
  /** The site couldn't be reached, and it never went out. */
  isUnsent?: true;
}

export function rowOf({ _aid = '' }: StoredRule): string {
  return String(_aid);
}

/**
 * The rows that the save has made, and the keys that their rules have here. The gift may have been chosen elsewhere since,
 * and the site writes the rest in its own way. Better one of two that are alike than a gift that counts twice.
 */
export function rowsMadeBy(
  { changes, before, isUnsent }: LostSave,
  rows: readonly StoredRule[],
): ReadonlyMap<string, string> {
  const known = new Set(before.map(rowOf));
  const fresh = new Set(rows.filter((row) => !known.has(rowOf(row))));
  const missed = new Set(changes.reduce(changed, before).filter(({ _aid }) => _aid === undefined));
  const made = new Map<string, string>();
  // Then the streamer has made the same rule again with another device.
  for (const says of isUnsent ? [all] : [all, effectAndName, causeAndEffect]) {
    for (const rule of missed) {
      const own = [...fresh].find((row) => says(row) === says(rule));
      if (!own) continue;
      made.set(rowOf(own), rule.key);
      fresh.delete(own);
      missed.delete(rule);
    }
  }
  return made;
}

function all(rule: StoredRule): string {
  return effectAndName(rule) + causeAndEffect(rule);
}

function effectAndName({ effect, label }: StoredRule): string {
  return JSON.stringify([effect, label || '']);
}

function causeAndEffect({ trigger, effect }: StoredRule): string {
  const { type, giftName, min, max, every } = asRecord(trigger);
  return JSON.stringify([effect, type, giftName, min, max, every]);
}

/** What has to go out once more. What isn't as it was before has arrived, or somebody has changed it since. */
export function stillToDo({ changes, before, sentAt }: LostSave, newest: readonly PhoneRule[]): readonly RuleChange[] {
  if (isLongAgo(sentAt)) return [];
  const find = (rules: readonly PhoneRule[], wanted: string) => rules.find(({ key }) => key === wanted);
  return changes.flatMap((change) => {
    if (change.is === 'added') return find(newest, change.rule.key) ? [] : change;
    if (change.is !== 'written') return change;
    const [was, now] = [find(before, change.key), find(newest, change.key)];
    // The same save was to make the rule: if it is there, all of it has arrived.
    if (!was) return now ? [] : change;
    if (!now) return [];
    const names = Object.keys(change.fields) as (keyof StoredRule)[];
    const taken = names.filter((name) => JSON.stringify(was[name]) !== JSON.stringify(now[name]));
    if (taken.length === 0) return change;
    const left = names.filter((name) => !taken.includes(name) && !(isOfEffect(name) && taken.some(isOfEffect)));
    if (left.length === 0) return [];
    return { ...change, fields: Object.fromEntries(left.map((name) => [name, change.fields[name]])) };
  });
}
