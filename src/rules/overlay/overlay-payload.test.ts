import { expect, test } from 'vitest';
import { webOiActions } from './overlay-payload.ts';

test('pictures of the member site come through this server, all others stay', () => {
  const site = 'https://site.example';
  const cases: [stored: string | null, shown: string | null][] = [
    [`${site}/oi/ab_1.png`, '/oi/ab_1.png'],
    ['/oi/ab-1.webp', '/oi/ab-1.webp'],
    [`${site}/media/oi/a.png`, '/oi/a.png'],
    ['https://other.example/oi/a.png', 'https://other.example/oi/a.png'],
    ['//other.example/oi/a.png', '//other.example/oi/a.png'],
    [`${site}.other.example/oi/a.png`, `${site}.other.example/oi/a.png`],
    [`${site}/oi/a.png?size=2`, `${site}/oi/a.png?size=2`],
    ['/action-images/a.png', '/action-images/a.png'],
    [null, null],
  ];
  const rows = webOiActions(
    cases.map(([actionImage]) => ({ actionImage })),
    site,
  );
  expect(rows.map(({ actionImage }) => actionImage)).toEqual(cases.map(([, shown]) => shown));
});
