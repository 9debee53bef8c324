import { expect, test } from 'vitest';
import { createSamplePeople } from './sample-people.ts';

test('samples are known by their names, and every number has one', () => {
  const people = createSamplePeople(() => 0.999);
  expect(people.person(20, 'http://localhost:3000//')).toEqual(people.person(0, 'http://localhost:3000'));
  expect(people.random('https://site.example/')).toEqual({
    viewerId: 'sample-20',
    uniqueId: 'sample20',
    nickname: 'サンプルT',
    profilePictureUrl: 'https://site.example/overlays/art/sample-20.svg',
    avatarUrl: 'https://site.example/overlays/art/sample-20.svg',
  });
  expect(people.name(-1)).toBe('サンプルT');
  expect(people.randomComment()).toBe('サンプルコメント10');
  const names = ['サンプルC', 'Sample C', 'サンプルU', 'サンプルAB', 'Sample', 'Carla', null];
  expect(names.map(people.indexOf)).toEqual([2, 2, -1, -1, -1, -1, -1]);
});
