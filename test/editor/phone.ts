import type { Locator, Page } from 'playwright-core';

type Point = readonly [x: number, y: number];

/** A finger on the touch screen of `page`, as the browser itself feels it: it may also scroll, or be refused. */
export async function fingerOn(page: Page) {
  const screen = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...at: Point[]) =>
    screen.send('Input.dispatchTouchEvent', { type, touchPoints: at.map(([x, y]) => ({ x, y })) });
  return {
    /** From the middle of something. `meanwhile`: before it lets go. */
    async drag(from: Locator, [right, down]: Point, meanwhile?: () => Promise<unknown>) {
      const { x, y, width, height } = (await from.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
      const [startX, startY] = [x + width / 2, y + height / 2];
      await touch('touchStart', [startX, startY]);
      for (const part of [0.25, 0.5, 0.75, 1]) await touch('touchMove', [startX + right * part, startY + down * part]);
      await meanwhile?.();
      await touch('touchEnd');
    },
  };
}
