import { expect, test } from 'vitest';
import type { GameTrigger, StoredRule } from '../../../../rules/editor/browser-games.ts';
import { rowsMadeBy, stillToDo } from './lost-save.ts';
import { changed, fieldsChanged, type PhoneRule, type RuleChange } from './rule-changes.ts';

const gift = (giftName: string): GameTrigger => ({
  type: 'gift',
  giftMode: 'specific',
  giftName,
  giftId: null,
  giftIds: [],
});
const row = (id: number, more: Partial<PhoneRule> = {}): PhoneRule => ({
  trigger: gift('Rose'),
  effect: 'storm',
  _aid: id,
  key: `row-${id}`,
  ...more,
});
const added = (key: string, more: Partial<StoredRule>): RuleChange => {
  const { _aid, ...rule } = row(0, more);
  return { is: 'added', rule: { ...rule, key }, above: 'row-1' };
};

test('a rule that a lost save has made is known again by its effect and name, whatever its gift is by now', () => {
  const changes = [
    added('own', { label: 'うちの嵐' }),
    added('unnamed', {}),
    added('lost', { effect: 'dash' }),
    added('whole', { effect: 'dash', trigger: gift('Heart') }),
  ];
  const newest = [
    row(1),
    row(5, { label: 'パソコンから', trigger: gift('Heart') }),
    row(6, { trigger: gift('Heart') }),
    row(7, { label: 'うちの嵐', trigger: gift('Paper Crane') }),
    row(8, { effect: 'dash', trigger: gift('Heart') }),
  ];
  expect([...rowsMadeBy({ changes, before: [row(1)] }, newest)]).toEqual([
    ['8', 'whole'],
    ['7', 'own'],
    ['6', 'unnamed'],
  ]);
});

test('of a lost save only that goes out again which has neither arrived nor been changed since', () => {
  const before = [row(1, { label: 'one' }), row(2, { label: 'two', params: { size: 2 } }), row(3)];
  const changes: RuleChange[] = [
    { is: 'written', key: 'row-1', fields: { label: 'mine', trigger: gift('Heart') } },
    { is: 'written', key: 'row-2', fields: { effect: 'dash', params: null, note: 'mine' } },
    { is: 'written', key: 'row-3', fields: { note: 'deleted at the computer' } },
    added('new', { label: 'mine' }),
    { is: 'written', key: 'new', fields: { note: 'mine' } },
  ];
  const lost = { changes, before };
  expect(stillToDo(lost, before)).toEqual(changes);
  const newest = [
    row(1, { label: 'at the computer' }),
    row(2, { label: 'two', params: { size: 9 } }),
    row(4, { label: 'mine', key: 'new' }),
  ];
  const left = stillToDo(lost, newest);
  expect(left.reduce(changed, newest)).toEqual([
    row(1, { label: 'at the computer', trigger: gift('Heart') }),
    row(2, { label: 'two', params: { size: 9 }, note: 'mine' }),
    row(4, { label: 'mine', key: 'new' }),
  ]);
});

test('an open sheet writes what was changed in it, and takes back nothing that the computer did meanwhile', () => {
  const opened = row(1, { label: 'old', image: 'old.png', params: { size: 2 } });
  const { image, ...without } = opened;
  const fields = fieldsChanged(opened, { ...without, label: 'new' });
  const atComputer = row(1, { label: 'old', image: 'old.png', trigger: gift('Heart'), effect: 'dash', note: 'there' });
  expect(changed([atComputer], { is: 'written', key: 'row-1', fields })).toEqual([
    row(1, { label: 'new', trigger: gift('Heart'), effect: 'dash', note: 'there' }),
  ]);
  // Another effect is as strong as its own rule says.
  expect(fieldsChanged(opened, { ...opened, effect: 'dash' })).toEqual({ effect: 'dash', params: { size: 2 } });
});
