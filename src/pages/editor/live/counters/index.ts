/** What the stream counts: wins, the goal, its time and its totals. */
export { CounterCard } from './counter-card.tsx';
export {
  type CounterKeeper,
  followCounters,
  liveMetrics,
  registerCounterKeeper,
  showCounters,
} from './counters.ts';
export { isSureToReset } from './question.ts';
