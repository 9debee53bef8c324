import { expect, test } from 'vitest';
import { makeOnce } from './make-once.ts';
import type { Answer } from './request.ts';

type Thing = { id: number; name: string };

/** A site whose next answers can get lost, whether or not it has done what was asked. */
function startSite() {
  const things: Thing[] = [{ id: 1, name: 'か' }];
  const fates: ('lost' | 'undone')[] = [];
  const answer = (act: () => Thing | undefined): Answer<Thing> => {
    const fate = fates.shift();
    const thing = fate === 'undone' ? undefined : act();
    if (fate) return { ok: false, status: 0, data: {}, message: '' };
    return thing
      ? { ok: true, status: 200, data: thing, message: '' }
      : { ok: false, status: 404, data: {}, message: '' };
  };
  const make = makeOnce<string, Thing>({
    create: async (name) =>
      answer(() => {
        things.push({ id: things.length + 1, name });
        return things.at(-1);
      }),
    update: async ({ id }, name) =>
      answer(() => {
        const thing = things.find((one) => one.id === id);
        return thing && Object.assign(thing, { name });
      }),
    alike: async (sent) => ({ ok: true, status: 200, data: things.filter(({ name }) => name === sent), message: '' }),
    known: () => [{ id: 1 }],
  });
  return { things, fates, make };
}

test.each<[string, ('lost' | 'undone')[]]>([
  ['its answer gets lost', ['lost']],
  ['it never arrives', ['undone', 'undone']],
  ['the answer to its update gets lost, too', ['lost', 'lost']],
  ['its update never arrives', ['lost', 'undone']],
])('one thing is made although %s', async (_, fates) => {
  const { things, make, ...site } = startSite();
  site.fates.push(...fates);
  for (const name of ['か', 'かき', 'かきく', 'かきくけ']) if ((await make(name)).ok) break;
  expect(things).toEqual([
    { id: 1, name: 'か' },
    { id: 2, name: expect.stringMatching(/^かき/) },
  ]);
});
