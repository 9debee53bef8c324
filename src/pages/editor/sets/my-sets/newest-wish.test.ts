import { expect, test, vi } from 'vitest';
import { newestWish } from './newest-wish.ts';

/** Each wish comes while the first opening runs. */
test.each([
  { wishes: 'A', begun: 'A', opened: 'A' },
  { wishes: 'AA', begun: 'A', opened: 'AA' },
  { wishes: 'AB', begun: 'AB', opened: 'AB' },
  { wishes: 'ABC', begun: 'AC', opened: 'AC' },
  { wishes: 'ABBC', begun: 'AC', opened: 'AC' },
  { wishes: 'ABA', begun: 'AA', opened: 'AA' },
  { wishes: 'XB', begun: 'XB', opened: 'B' },
])('of the wishes $wishes the server hears $begun', async ({ wishes, begun, opened }) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let running = 0;
  let letGo = () => {};
  const held = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  const heard: string[] = [];
  const open = newestWish(async (id) => {
    expect(++running).toBe(1);
    heard.push(id);
    await held;
    running--;
    if (id === 'X') throw new Error('the page is at fault');
    return true;
  });
  const [first = '', ...others] = wishes;
  const answers = [open(first, '')];
  await vi.waitFor(() => expect(heard).toEqual([first]));
  answers.push(...others.map((id) => open(id, '')));
  letGo();
  const isOpen = await Promise.all(answers);
  expect(heard.join('')).toBe(begun);
  expect(
    Array.from(wishes)
      .filter((_, index) => isOpen[index])
      .join(''),
  ).toBe(opened);
});
