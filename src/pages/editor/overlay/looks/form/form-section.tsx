import type { ComponentChildren } from 'preact';
import { IconButton } from '../../../ui/index.ts';

interface FormSectionProps {
  title: string;
  /** In its head: how saving goes, and other ways. */
  actions: ComponentChildren;
  onClose(): unknown;
  children: ComponentChildren;
}

/** What is set up below the set's previews. */
export function FormSection({ title, actions, onClose, children }: FormSectionProps) {
  return (
    <section class="settings-form">
      <header class="settings-head">
        <h3>{title}</h3>
        {actions}
        <IconButton icon="close" label="閉じる" onPress={onClose} />
      </header>
      {children}
    </section>
  );
}
