import { reset, spin } from './roulette/chase.ts';

window.RouletteCore = { spin, reset };
