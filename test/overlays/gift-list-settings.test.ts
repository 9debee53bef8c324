import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { sampleActions } from '../../practice/overlays/samples.ts';
import { GIFT_LIST } from '../../src/rules/overlay/overlay-settings.ts';
import { inPage, useOverlays } from './browser.ts';

const overlays = useOverlays();

const SECONDS = 4;
/** All that can be switched on is, so that its colour and width can be seen too. */
const FULL: Record<string, unknown> = {
  itemsPerRow: 3,
  rowsPerPage: 10,
  pageDurationSec: SECONDS,
  actionImageScale: 1.5,
  cellBgOpacity: 50,
  flagFrameColor: true,
  giftImgBorderEnabled: true,
  actImgBorderEnabled: true,
  textOutlineEnabled: true,
  bgEnabled: true,
  bgUrl: '/art/x.svg',
};
/** On its way to the second page, as soon as that is due. */
const TURNING = { rowsPerPage: 1 };
const SEEN_TURNING = ['pageTransition', 'pageDurationSec'];
/** Each setting does something in one of them. */
const LOOKS = [{}, { cellLayout: 'side' }, { layout: 'flag-rotation' }, { layout: 'split-lr' }, TURNING];

const [first, second, ...others] = sampleActions(5);
/** One has no flag, two have one gift, and the last row has room left. */
const actions = [
  { ...first, flagId: null, flagName: null, flagColor: null },
  { ...second, giftName: 'バラ' },
  ...others,
];

/** The page in this look, with one setting changed. */
async function pictureOf(page: Page, look: object, change: object = {}): Promise<string> {
  const settings = { ...FULL, ...look, ...change };
  const draw = `OverlayCore.clearDisplay(), OverlayCore.render(data), OverlayCore.showPage(0),
    OverlayCore.gift({ nickname: 'ken', giftName: 'バラ' })`;
  await inPage(page, draw, { settings, actions });
  const loaded = 'Promise.all([document.fonts.ready, ...[...document.images].map((image) => image.decode())])';
  await inPage(page, `${loaded}.then(() => document.getAnimations().forEach((one) => one.finish()))`);
  if (look === TURNING) {
    await page.clock.runFor(SECONDS * 1000);
    await inPage(page, 'document.getAnimations().forEach((one) => (one.pause(), (one.currentTime = 200)))');
  }
  return (await page.screenshot()).toString('base64');
}

/** Whether anybody could see it: round corners are never drawn quite the same. */
function areDifferent(page: Page, pictures: [string, string]): Promise<boolean> {
  const pixels = `async (picture) => {
    const image = new Image();
    image.src = 'data:image/png;base64,' + picture;
    await image.decode();
    const canvas = new OffscreenCanvas(image.width, image.height).getContext('2d');
    canvas.drawImage(image, 0, 0);
    return canvas.getImageData(0, 0, image.width, image.height).data;
  }`;
  const compared = '([one, other]) => one.some((value, index) => Math.abs(value - other[index]) > 40)';
  return inPage(page, `Promise.all(data.map(${pixels})).then(${compared})`, pictures);
}

function anotherValue(setting: (typeof GIFT_LIST)[number]): unknown {
  const value = FULL[setting.key] ?? setting.def;
  switch (setting.type) {
    case 'bool':
      return !value;
    case 'color':
      return '#12ab34';
    case 'enum':
      return setting.values.find((one) => one !== value);
    case 'nstr':
      return '/art/y.svg';
    default:
      return value === setting.max ? setting.min : setting.max;
  }
}

test('whatever is changed in the looks of the gift list, the page follows', async () => {
  const page = await overlays.open('/overlay', { still: true, width: 480, height: 270 });
  // There is a single theme, so it can't be changed.
  const withoutEffect = new Set(GIFT_LIST.filter(({ key }) => key !== 'theme'));
  for (const look of LOOKS) {
    const before = await pictureOf(page, look);
    for (const setting of withoutEffect) {
      if (SEEN_TURNING.includes(setting.key) !== (look === TURNING)) continue;
      const after = await pictureOf(page, look, { [setting.key]: anotherValue(setting) });
      if (await areDifferent(page, [before, after])) withoutEffect.delete(setting);
    }
    // Else a difference would say nothing.
    expect(await areDifferent(page, [before, await pictureOf(page, look)])).toBe(false);
  }
  expect([...withoutEffect].map(({ key }) => key)).toEqual([]);
});
