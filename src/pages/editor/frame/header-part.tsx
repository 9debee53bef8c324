import { signal } from '@preact/signals';
import type { ComponentType } from 'preact';

const part = signal<ComponentType | null>(null);

/** For what the header has at the member site alone. */
export function registerHeaderPart(view: ComponentType): void {
  part.value = view;
}

export function HeaderPart() {
  const { value: View } = part;
  return View && <View />;
}
