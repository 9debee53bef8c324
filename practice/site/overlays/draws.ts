import type { Server } from 'socket.io';
import { asList, asRecord, numberOr } from '../../../src/rules/values.ts';
import { MACHINES, WHEEL } from '../../pages/overlay-cards/lists.ts';
import type { StreamerData } from '../data/streamer-data.ts';
import { isProgram } from '../program.ts';

/** By what the program asks for: the overlay, the setting with its lists, and what they are at first. */
const DRAWS = {
  'wheel:fire': { card: 'roulette-wheel', setting: 'wheel', usual: WHEEL },
  'gacha:fire': { card: 'kit-gacha', setting: 'gacha', usual: MACHINES },
};
/** So long the overlay takes to stop. */
const RUN_MS = 2000;

/** The site alone decides what comes out of a wheel or gacha, and tells the program what the rule has set on it. */
export function mountDraws(realtime: Server, data: StreamerData): void {
  realtime.on('connection', (socket) => {
    if (!isProgram(socket)) return;
    for (const [event, { card, setting, usual }] of Object.entries(DRAWS)) {
      socket.on(event, ({ tpl, who, face, hits, ctx, test }) => {
        const { sets } = asRecord(asRecord(data.account('overlay_cards')[card])[setting] ?? usual);
        const items = asList(asList(sets)[tpl]).map(asRecord);
        const place = drawn(items.map(({ n }) => numberOr(n, 1)));
        realtime.to(`card:${card}`).emit('card:event', { is: 'drawn', tpl, place, who, face });
        const hit = asList(hits)[place];
        if (hit) setTimeout(() => socket.emit('outcome:hit', { hit, ctx, test }), RUN_MS);
      });
    }
  });
}

function drawn(weights: readonly number[]): number {
  let left = Math.random() * weights.reduce((sum, weight) => sum + weight, 0);
  return weights.findIndex((weight) => {
    left -= weight;
    return left < 0;
  });
}
