/** The roulettes of the open set, which steps spin. */
export { loadRoulettes, rouletteLoops, roulettes, roulettesState } from './roulette-list.ts';
