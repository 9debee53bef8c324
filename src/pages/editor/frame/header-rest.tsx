import { signal } from '@preact/signals';
import type { ComponentChildren, FunctionComponent } from 'preact';

const own = signal<FunctionComponent | null>(null);

/** The member site has more to show there than fits in one line. */
export function registerHeaderRest(view: FunctionComponent): void {
  own.value = view;
}

/** What is pressed now and then. */
export function HeaderRest({ children }: { children: ComponentChildren }) {
  const { value: Own } = own;
  return Own ? <Own>{children}</Own> : children;
}
