import { type ReadonlySignal, signal } from '@preact/signals';

/**
 * A window in which one thing is chosen, for whoever asks. Each question gets its own answer, so that no choice can land
 * where an earlier one was wanted.
 */
export interface Picker<Choice, Wish> {
  /** Null when the window is closed without a choice. */
  choose(wish: Wish): Promise<Choice | null>;
  /** What is asked for now: the window is drawn while there is something. */
  readonly wish: ReadonlySignal<Wish | null>;
  /** Called by the window with what was chosen. */
  answer(choice: Choice | null): void;
}

export function createPicker<Choice, Wish extends object>(): Picker<Choice, Wish> {
  const wish = signal<Wish | null>(null);
  let resolve: (choice: Choice | null) => void = () => {};
  const picker: Picker<Choice, Wish> = {
    wish,
    choose(newWish) {
      picker.answer(null);
      return new Promise((answer) => {
        resolve = answer;
        wish.value = newWish;
      });
    },
    answer(choice) {
      wish.value = null;
      resolve(choice);
    },
  };
  return picker;
}
