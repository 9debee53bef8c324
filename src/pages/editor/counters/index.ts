/** What the stream counts: wins, the goal, its time and its totals. */
export { CounterCard } from './counter-card.tsx';
export { followCounters } from './counters.ts';
