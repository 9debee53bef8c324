import { expect, test } from 'vitest';
import { entryOf, type Facts, flowState, type StepId, stopBeside } from './road.ts';

const IN_PROGRAM = { onPhone: false, isGuest: false, hasProgram: true };
const facts = (fields: Partial<Facts>): Facts => ({
  ...IN_PROGRAM,
  style: null,
  marks: [],
  hasSite: false,
  isLive: false,
  ...fields,
});
const GAME_MARKS = ['game', 'gameset', 'gameov'];

test.each([
  [{}, 'style', 0],
  // Two groups are empty before a style is chosen, and never done.
  [{ hasSite: true, isLive: true }, 'style', 1],
  [{ style: 'game' }, 'svc', 1],
  [{ style: 'game', hasSite: true }, 'game', 2],
  [{ style: 'game', hasSite: true, marks: ['gameset'] }, 'game', 2],
  [{ style: 'game', hasSite: true, marks: GAME_MARKS }, 'connect', 3],
  // Marks of the other style don't count, and are there again when it is chosen.
  [{ style: 'overlay', hasSite: true, marks: GAME_MARKS }, 'ovpick', 1],
  [{ style: 'overlay', hasSite: true, marks: ['ovpick', 'paste'], isLive: true }, null, 4],
  [{ style: 'overlay', hasSite: true, marks: ['ovpick', 'paste', 'connect'] }, null, 4],
  // At the member site.
  [{ hasProgram: false, isGuest: true, style: 'game' }, 'login', 0],
  [{ hasProgram: false, style: 'game', hasSite: true }, 'app', 1],
  [{ hasProgram: false, style: 'game', hasSite: true, marks: ['app', ...GAME_MARKS] }, 'connect', 3],
  // On the phone, whatever was chosen at the computer.
  [{ hasProgram: false, onPhone: true, style: 'game' }, 'svc', 1],
  [{ hasProgram: false, onPhone: true, hasSite: true, marks: ['mpick'] }, 'connect', 3],
] as const)('%j: next is %s', (fields, current, done) => {
  expect(flowState(facts(fields))).toMatchObject({ current, done, total: 4 });
});

test('the way back and on leaves out what the program does by itself', () => {
  const way = (id: StepId, more: Partial<Facts> = {}) => {
    const now = facts({ style: 'game', hasSite: true, ...more });
    return [stopBeside(id, 'back', now), stopBeside(id, 'on', now)];
  };
  expect(way('style')).toEqual([null, 'svc']);
  expect(way('svc')).toEqual(['style', 'game']);
  expect(way('gameov')).toEqual(['gameset', 'connect']);
  expect(way('gameov', { isLive: true })).toEqual(['gameset', null]);
});

test('a number leads to what is to do in its group, or else to what can be changed', () => {
  const now = facts({ style: 'game', hasSite: true, marks: ['game'] });
  expect(entryOf(['login', 'style', 'svc'], now)).toBe('style');
  expect(entryOf(['game', 'gameset', 'gameov'], now)).toBe('gameset');
  expect(entryOf(['app'], now)).toBe('app');
});
