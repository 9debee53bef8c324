/** The one thing that a newcomer does next. */
export interface NextStep {
  title: string;
  text: string;
  /** What its button says, and does. */
  button: string;
  onPress(): unknown;
  done: number;
  total: number;
}

let find: () => NextStep | null = () => null;

/** Null: whoever knows the way is left alone. It is asked whenever a signal that it has read changes. */
export function registerNextStep(findNext: () => NextStep | null): void {
  find = findNext;
}

export const homeNext = () => find();
