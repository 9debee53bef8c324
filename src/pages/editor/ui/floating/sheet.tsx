import type { ComponentChildren } from 'preact';
import { useId } from 'preact/hooks';
import { IconButton } from '../parts/button.tsx';
import { Guarded } from '../parts/states.tsx';
import { Modal } from './modal.tsx';

interface SheetProps {
  title: string;
  /** The title is somebody's name. */
  isName?: boolean;
  /** Before the title. */
  mark?: ComponentChildren;
  onClose(): unknown;
  /** Stays in sight, where the thumb is. */
  foot?: ComponentChildren;
  look?: string;
  children: ComponentChildren;
}

/** On the phone's page: rises from the lower edge, over all that was there before it. It closes only by its owner's word. */
export function Sheet({ title, isName = false, mark, onClose, foot, look = '', children }: SheetProps) {
  const id = useId();
  return (
    <Modal look={`sheet ${look}`} labelledby={id} onClose={onClose}>
      <header class="sheet-head">
        {mark}
        <h2 id={id} {...(isName && { 'data-no-i18n': true })}>
          {title}
        </h2>
        <IconButton icon="close" label="閉じる" onPress={onClose} />
      </header>
      <Guarded name={title}>
        <div class="sheet-middle">{children}</div>
        {foot && <footer class="sheet-foot">{foot}</footer>}
      </Guarded>
    </Modal>
  );
}
