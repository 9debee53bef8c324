import { type ReadonlySignal, signal } from '@preact/signals';
import type { ComponentType } from 'preact';
import type { IconName } from '../../ui/index.ts';

/** What the overlay tab can show in place of cards. */
export interface Pane {
  name: (typeof ORDER)[number];
  label: string;
  icon: IconName;
  view: ComponentType;
  /** It stands above the shelves, not below them. */
  isAbove?: true;
  /** It stays in the page when something else is shown: what it frames runs on. */
  stays?: true;
  /** How much is there. With 0 it isn't offered. */
  count?(): number;
}

/** A button that each card has, after its test. `part`: what the overlay is called on my screen. */
type CardButton = ComponentType<{ part: string }>;

/** As they stand in the list beside the cards. */
const ORDER = ['rec', 'myscreen', 'effects'] as const;

const registered = signal<readonly Pane[]>([]);
export const panes: ReadonlySignal<readonly Pane[]> = registered;

export function registerPane(pane: Pane): void {
  registered.value = [...registered.value, pane].sort((a, b) => ORDER.indexOf(a.name) - ORDER.indexOf(b.name));
}

const buttons = signal<readonly CardButton[]>([]);

export function registerCardButton(button: CardButton): void {
  buttons.value = [...buttons.value, button];
}
export const cardButtons: ReadonlySignal<readonly CardButton[]> = buttons;
