import type { Locator, Page } from 'playwright-core';

type Point = readonly [x: number, y: number];

/** A finger on the touch screen of `page`, as the browser itself feels it: it may also scroll, or be refused. */
export async function fingerOn(page: Page) {
  const screen = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...at: Point[]) =>
    screen.send('Input.dispatchTouchEvent', { type, touchPoints: at.map(([x, y]) => ({ x, y })) });
  const middleOf = async (thing: Locator): Promise<Point> => {
    const { x, y, width, height } = (await thing.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
    return [x + width / 2, y + height / 2];
  };
  return {
    async tapTwice(thing: Locator) {
      const at = await middleOf(thing);
      // None waits for the one before: a busy machine would make two single taps of them.
      await Promise.all([touch('touchStart', at), touch('touchEnd'), touch('touchStart', at), touch('touchEnd')]);
    },
    /** From the middle of something. `meanwhile`: before it lets go. */
    async drag(from: Locator, [right, down]: Point, meanwhile?: () => Promise<unknown>) {
      const [startX, startY] = await middleOf(from);
      await touch('touchStart', [startX, startY]);
      for (const part of [0.25, 0.5, 0.75, 1]) await touch('touchMove', [startX + right * part, startY + down * part]);
      await meanwhile?.();
      await touch('touchEnd');
    },
  };
}
