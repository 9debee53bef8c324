/** What sets a rule or a screen effect off: the record, the form over it, and what both are called. */
export { coinSourceOf } from './coin-sources.ts';
export { coinTile } from './coin-tile.ts';
export { TRIGGER_KINDS } from './kinds.ts';
export { type OfferedTriggers, openTrigger, readTrigger, type TriggerDraft, withGift } from './trigger-draft.ts';
export { TriggerForm } from './trigger-form.tsx';
export { type TriggerLine, triggerLine } from './trigger-line.ts';
