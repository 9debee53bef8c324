import { type ReadonlySignal, signal } from '@preact/signals';
import type { ComponentType } from 'preact';
import type { IconName } from '../../../ui/index.ts';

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

/** A row of the same list that leads out of the tab. */
interface ShelfLink {
  label: string;
  icon: IconName;
  /** With 0 it isn't offered. */
  count?: ReadonlySignal<number>;
  onPress(): unknown;
}

const links = signal<readonly ShelfLink[]>([]);
export const shelfLinks: ReadonlySignal<readonly ShelfLink[]> = links;

export function registerShelfLink(link: ShelfLink): void {
  links.value = [...links.value, link];
}

/** What another feature has to say to the words that are looked for. It stands below the search. */
type FindNote = ComponentType<{ words: string }>;

const note = signal<FindNote | null>(null);
export const findNote: ReadonlySignal<FindNote | null> = note;

export function registerFindNote(view: FindNote): void {
  note.value = view;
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
