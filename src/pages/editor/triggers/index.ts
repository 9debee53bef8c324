/** What sets a rule or a screen effect off: the record, the form over it, and what both are called. */
export { COIN_LABELS, COIN_UNITS, coinSourceOf } from './coin-sources.ts';
export { openTrigger, readTrigger, type TriggerDraft } from './trigger-draft.ts';
