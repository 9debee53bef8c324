/** What sets a rule or a screen effect off: the record, the form over it, and what both are called. */
export { COIN_LABELS, COIN_UNITS, coinSourceOf } from './coin-sources.ts';
export { type CoinTile, coinTiers, coinTile } from './coin-tile.ts';
export { openTrigger, readTrigger, type TriggerDraft, withGift } from './trigger-draft.ts';
export { TriggerForm } from './trigger-form.tsx';
export { type TriggerLine, triggerLine } from './trigger-line.ts';
