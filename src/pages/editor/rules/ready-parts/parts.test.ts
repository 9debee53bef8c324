import { expect, test } from 'vitest';
import { RBX } from '../../devices/roblox/index.ts';
import { inGroups, shelvesOf } from './gallery.ts';
import { partInfo, partsWith, readPart, stepsFrom } from './parts.ts';
import { refusalOf } from './take-part.ts';

const say = { type: 'command', command: 'say hi' };

test.each([
  [{ device: 'minecraft', steps: [say] }, [say]],
  [{ commands: ['a', '', 'b'] }, ['a', 'b'].map((command) => ({ type: 'command', command }))],
  [{ device: 'switchbot', steps: [{ type: 'wait', target: 'game' }] }, [{ type: 'wait', target: 'switchbot' }]],
  [{ device: 'mix', steps: [{ type: 'wait', target: 'game' }, null] }, [{ type: 'wait', target: 'game' }]],
  [
    { device: 'game', steps: [{ type: 'game', game: 'g', url: 'http://localhost/', body: {}, web: true }] },
    [{ type: 'game', game: 'g', target: 'game' }],
  ],
  [
    { device: 'mix', steps: [{ type: 'roulette', tagIndex: 2, seconds: 20 }, { type: 'roulette' }] },
    [20, 15].map((seconds) => ({ type: 'roulette', rouletteTagId: null, seconds })),
  ],
  ['nonsense', []],
])('of a ready-made rule %j a rule of the own takes %j', (raw, steps) => {
  expect(stepsFrom(readPart(raw))).toEqual(steps);
});

test('parts are found by their names and by what they do', () => {
  const parts = [
    { name: 'Night', commands: ['time set night', 'say 夜'] },
    { name: 'Lamp', device: 'switchbot', steps: [{ type: 'scene', target: 'switchbot', sceneName: 'Party' }] },
    { name: '', steps: [{ type: 'win', delta: 1 }, say] },
  ].map(readPart);
  expect(parts.map(partInfo)).toEqual([
    { count: 2, first: 'time set night' },
    { count: 1, first: 'Party' },
    { count: 2, first: 'say hi' },
  ]);
  const found = (text: string) => partsWith(parts, text).map((part) => parts.indexOf(part));
  expect([' NIGHT ', 'party', '夜', 'nothing', ''].map(found)).toEqual([[0], [1], [0], [], [0, 1, 2]]);
});

test('a part for Roblox can be taken by whoever may use Roblox, and is named as it is there', () => {
  const part = readPart({ device: 'roblox', steps: [{ type: 'roblox', pick: 'egg' }] });
  expect([refusalOf(stepsFrom(part)), partInfo(part).first]).toEqual(['この部品のRobloxは今は使えません', 'egg']);
  RBX.value = { allowed: true, picks: [{ id: 'egg', label: '卵が落ちる' }] };
  expect([refusalOf(stepsFrom(part)), partInfo(part).first]).toEqual([null, '卵が落ちる']);
});

test('only ways to play that have a ready-made set are offered, in their groups', () => {
  const category = (id: number, name: string, parent_id: number | null = 1) => ({ id, name, parent_id });
  const categories = [
    category(1, 'Minecraft', null),
    category(2, '家電と遊ぶ'),
    category(3, 'サバイバル'),
    { ...category(4, 'mix'), group: 'ゲーム' },
    category(5, 'Mix'),
    category(6, '空'),
  ];
  const templates = [1, 2, 3, 4, 5, 3].map((id, place) => ({ id: place, name: '', category: { id } }));
  const groups = inGroups(shelvesOf(categories, templates)).map(({ name, shelves }) => [
    name,
    shelves.map(({ category: { id }, template }) => [id, template.id]),
  ]);
  expect(groups).toEqual([
    [
      'ゲーム',
      [
        [3, 2],
        [4, 3],
      ],
    ],
    ['リアル', [[2, 1]]],
    ['組み合わせ', [[5, 4]]],
  ]);
});
