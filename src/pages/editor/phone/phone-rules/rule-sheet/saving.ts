import type { StoredRule } from '../../../../../rules/editor/browser-games.ts';
import { appConfirm, TX } from '../../../ui/index.ts';
import { shownEffect } from '../effects.ts';
import { closeRule, openSound, refuseLocked } from '../opened-rule.ts';
import type { PhoneGame } from '../phone-game.ts';
import { fieldsChanged, type PhoneRule } from '../rule-changes.ts';
import { newRuleKey } from '../set-rules.ts';
import { findRule, type RuleEditing } from './editing.ts';
import { finished } from './rule-draft.ts';

/** False when the rule was locked meanwhile: somebody gave it more at the computer than the form holds. */
export function saveRule({ game, key, isNew, draft, opened }: RuleEditing): boolean {
  const now = findRule(game, key);
  const rule = finished(draft.peek());
  closeRule();
  if (now && refuseLocked(now)) return false;
  // The rest may have been changed at the computer since the sheet was opened.
  if (now) game.rules.change({ is: 'written', key, fields: fieldsChanged(finished(opened), rule) });
  if (isNew) addFirst(game, { ...asNew(rule), key });
  else void offerAnew(game, { ...asNew(rule), key });
  return true;
}

/** By the streamer himself, perhaps while an earlier save is on its way. */
const removedHere = new Set<string>();

/** The list stands still below the sheet: often only the save shows that the rule was deleted elsewhere. */
async function offerAnew(game: PhoneGame, rule: PhoneRule) {
  const isGone = (await game.rules.flush()) && !findRule(game, rule.key) && !removedHere.has(rule.key);
  const question = 'このアクションは消されています。この内容で新しく作りますか？';
  if (isGone && (await appConfirm(question, { okLabel: '新しく作る' }))) addFirst(game, rule);
}

function addFirst({ rules }: PhoneGame, rule: PhoneRule) {
  rules.change({ is: 'added', rule, above: rules.list.peek()?.[0]?.key ?? '' });
}

/** A press beside the sheet is quickly made. */
export async function leaveRule({ draft, opened }: RuleEditing): Promise<void> {
  const isChanged = Object.keys(fieldsChanged(finished(opened), finished(draft.peek()))).length > 0;
  const question = '保存していない変更は消えます。\n閉じますか？';
  if (!isChanged || (await appConfirm(question, { okLabel: '閉じる' }))) closeRule();
}

/** The list has to hold the rule before it can get a sound. */
export function saveForSound(editing: RuleEditing): void {
  if (saveRule(editing)) openSound(editing.key);
}

export async function removeRule({ game, key }: Pick<RuleEditing, 'game' | 'key'>): Promise<void> {
  if (!(await appConfirm('このルールを削除します。', { okLabel: '削除する', danger: true }))) return;
  const now = findRule(game, key);
  closeRule();
  if (!now || refuseLocked(now)) return;
  removedHere.add(key);
  game.rules.change({ is: 'removed', key });
}

/** Of the rule as it is saved. */
export function copyRule({ game, declaration, key }: Pick<RuleEditing, 'game' | 'declaration' | 'key'>): void {
  const rules = game.rules.list.peek() ?? [];
  const at = rules.findIndex((rule) => rule.key === key);
  const rule = rules[at];
  closeRule();
  if (!rule || refuseLocked(rule)) return;
  const name = rule.label || shownEffect(declaration, rule.effect).label;
  const copy = { ...asNew(rule), label: TX('{x} のコピー', { x: name }), key: newRuleKey() };
  game.rules.change({ is: 'added', rule: copy, above: rules[at + 1]?.key ?? null });
}

/** It gets a row of its own, which is on. */
function asNew({ _aid, _off, _ro, ...rule }: StoredRule): StoredRule {
  return rule;
}
