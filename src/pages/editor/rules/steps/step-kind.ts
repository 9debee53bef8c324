import type { ComponentType } from 'preact';
import type { Step } from '../../../../rules/records.ts';
import type { IconName } from '../../ui/index.ts';
import type { Repeats } from './repeats.ts';

/**
 * A kind of step, as the streamer meets it. Whoever changes a step copies it with one field changed: fields that this
 * page doesn't know come back whole.
 */
export interface StepKind {
  /** Stands above its fields. */
  name(step: Step): string;
  /** How it stands in the menu of new steps. Null: the menu has it from elsewhere. */
  offer: KindOffer | null;
  /** What its row can set. Without fields a stored step is only shown and kept. */
  Fields?: ComponentType<StepProps>;
  /** What finds no room in a row, and stands below it. */
  More?: ComponentType<StepProps>;
  /** How often it runs by itself. Absent: once. */
  repeats?: Repeats;
  /** More fields, in the panel below the repeats. It may draw nothing. */
  Panel?: ComponentType<StepProps>;
  /** What the streamer should know as long as a rule has such steps, said once. May be empty. */
  note?(): string;
  /** What the streamer should know of a step in a rule for this gift. The name is empty in all other rules. */
  warning?(step: Step, giftName: string): string | null;
}

export interface KindOffer {
  tab: StepTabName;
  label: string;
  /** A second, smaller line. */
  note: string;
  icon: IconName;
  /** The name of a wide picture in place of the icon. */
  art?: string;
  /** Not every account has it. */
  isOffered?(): boolean;
  create(): Step;
}

/** What can be added to a rule, as the menu shows it. */
export interface StepOffer {
  id: string;
  label: string;
  /** A second, smaller line. */
  note?: string;
  icon: IconName;
  /** Pictures in place of the icon, the wide one before the square one. */
  wide?: string | undefined;
  square?: string | null;
  /** Null when there is nothing to add; the streamer has been told why. */
  create(): Step | null;
}

/** Several under one picture. */
export interface StepOffers extends Omit<StepOffer, 'create'> {
  /** The names are still to come. */
  isReading: boolean;
  /** `label`: a name that the streamer gave. */
  picks: readonly Pick<StepOffer, 'id' | 'label' | 'create'>[];
}

export type StepTabName = 'game' | 'real' | 'disturb' | 'gimmick' | 'overlay';

export interface StepProps {
  step: Step;
  onChange(step: Step): unknown;
  /** For what concerns the rule's other steps, too. Each of them comes back, changed or as it is. */
  onChangeAll(change: (step: Step) => Step): unknown;
}
