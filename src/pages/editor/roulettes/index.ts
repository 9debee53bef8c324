/** The roulettes of the open set, which steps spin. */
export { loadRoulettes, roulettes, roulettesState } from './roulette-list.ts';
