import { expect, test } from 'vitest';
import { type CellLook, cellHtml } from './cell.ts';
import { buildFlagPages } from './flags.ts';
import { type ListRow, rouletteItemActions } from './roulette-items.ts';
import { triggerIconHtml } from './trigger-icon.ts';

const LOOK: CellLook = { ovfClass: '', showName: true, sideLayout: false, showActImg: true, flagOn: true };

/** The classes and texts of some markup, without drawings. */
function outline(html: string): string {
  const classes = [...html.replace(/<svg.*?<\/svg>/g, '').matchAll(/class="([^"]*)"|--tier:(#\w+)|>([^<>]+)</g)];
  return classes.map(([, name, tier, text]) => name ?? tier ?? text).join(' ');
}

test('every kind of rule has its picture', () => {
  const coin = (triggerData: object) => ({ triggerType: 'gift', triggerData: { giftMode: 'coin', ...triggerData } });
  const cases: [row: ListRow, picture: string][] = [
    [{ triggerType: 'like', mode: 'total', count: 100 }, 'ico-heart ico-like-total like-count 100'],
    [{ triggerType: 'like', mode: 'total', count: 1 }, 'ico-heart ico-like-total'],
    [{ triggerType: 'like', count: 50 }, 'ico-heart ico-like-user like-count 50'],
    [{ triggerType: 'chat', keyword: 'こんにちは' }, 'ico-comment comment-label cl-md こんにちは'],
    [{ triggerType: 'comment', keyword: '👨‍👩‍👧‍👦👍🏽🎉' }, 'ico-comment comment-label cl-lg 👨‍👩‍👧‍👦👍🏽🎉'],
    [{ triggerType: 'chat', keyword: '123456789' }, 'ico-comment comment-label cl-xs 123456789'],
    [{ triggerType: 'chat' }, 'ico-comment'],
    [{ triggerType: 'follow' }, 'ico-follow'],
    [{ triggerType: 'gift', giftImg: '/rose.png' }, 'gift-img'],
    [{ triggerType: 'gift' }, 'ico-gift'],
    [{ triggerType: 'subscribe' }, 'ico-sub'],
    [{ triggerType: 'subscribe', giftImg: '/sub.png' }, 'gift-img'],
    [{ triggerType: 'custom' }, 'ico-custom'],
    [{}, 'ico-custom'],
    [coin({ coinSource: 'bits', min: 100, max: 999 }), '#9146ff cband cnums cn 100 crule cn 999'],
    [coin({ coinSource: 'bits', min: '1000', max: '' }), '#00b173 cband cnums c1 1000 csuf +'],
    [coin({ coinSource: 'bits', max: 50 }), '#8f9297 cband cnums csuf ≤ c1 50'],
    [coin({ coinSource: 'bits', min: 0 }), '#f5c518 cband cnums c1 0 csuf +'],
    [coin({ coinSource: 'superchat' }), '#f5c518 cband cnums csuf ¥'],
    [coin({ coinMode: 'unit_range', min: 1, max: 1 }), '#f5c518 cband cnums c1 1'],
    [coin({ coinMode: 'cumulative', min: 1 }), 'ico-gift'],
  ];
  for (const [row, picture] of cases) {
    expect(outline(triggerIconHtml(row)).replace(/^no-gift (ico-only|coin-cell)( \w+-wrap)? (ico )?/, '')).toBe(
      picture,
    );
  }
});

test("a cell carries its flag's colour only when it is one, and foreign text stays text", () => {
  const row = { name: '<b>"&', giftName: '"><script>', giftImg: '/a.png', triggerType: 'gift', flagName: 'F' };
  const flagged = cellHtml({ ...row, flagColor: '#ffd83d' }, LOOK);
  expect(flagged).toContain('--flag-frame:#ffd83d"');
  expect(flagged).toContain('<span class="flag-tag" style="background:#ffd83d;color:#111">F</span>');
  expect(cellHtml({ ...row, flagColor: '#3a3a40' }, LOOK)).toContain('color:#fff');
  expect(flagged).toContain('data-gift-name="&quot;&gt;&lt;script&gt;" data-trigger-type="gift"');
  expect(flagged).toContain('>&lt;b&gt;&quot;&amp;</div>');
  for (const html of [
    cellHtml({ ...row, flagColor: 'red;position:fixed' }, LOOK),
    cellHtml({ ...row, flagColor: '#ffd83d' }, { ...LOOK, flagOn: false }),
  ]) {
    expect(html).not.toMatch(/--flag-frame|flag-tag|position/);
  }
});

test("a roulette's items are found by their place among the stored ones", () => {
  const items = [{ name: '', image: null }, null, { name: '歌う', image: null }] as never;
  const boards = [null, { id: 3 }, { id: 'x7', name: 'R', color: '#123', display: 'always' as const, items }] as never;
  const [row, ...others] = rouletteItemActions(boards, 'x7');
  expect(others).toEqual([]);
  expect(row).toMatchObject({ giftName: '__ri:x7:2', name: '歌う', giftImg: null, flagName: 'R' });
  expect(rouletteItemActions(boards, null, 'always')).toEqual([row]);
  expect(rouletteItemActions(boards, null, 'spin')).toEqual([]);

  // Without a picture and without names it would be blank.
  expect(outline(cellHtml(row ?? {}, { ...LOOK, showName: false, flagOn: false }))).toBe(
    'cell all-name qvt-top imgwrap name 歌う',
  );
});

test('flags come in their order, each on pages of its own', () => {
  const rows = (flagId: number | null, count: number, flagSort?: number): ListRow[] =>
    Array.from({ length: count }, () => ({
      flagId,
      flagName: flagId ? `F${flagId}` : null,
      flagSort: flagSort ?? null,
    }));
  const actions = [
    ...rows(null, 1),
    ...rows(9, 1),
    ...rows(5, 4, 2),
    ...rows(4, 1, 1),
    ...rows(3, 1),
    ...rows(6, 1, 1),
  ];
  const { pages, meta } = buildFlagPages(actions, 3);
  expect(meta.map(({ flagName, idx, count }) => `${flagName} ${idx}/${count}`)).toEqual([
    ...['F4 1/1', 'F6 1/1', 'F5 1/2', 'F5 2/2', 'F3 1/1', 'F9 1/1', '未分類 1/1'],
  ]);
  expect(pages.map((page) => page.length)).toEqual([1, 1, 3, 1, 1, 1, 1]);
});
