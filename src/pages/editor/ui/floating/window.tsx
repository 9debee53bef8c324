import type { ComponentChildren } from 'preact';
import { useId } from 'preact/hooks';
import { IconButton } from '../parts/button.tsx';
import { Modal } from './modal.tsx';

interface WindowProps {
  title: string;
  /** Its own button, Escape, or a press beside the window. The window stays until its owner no longer draws it. */
  onClose(): unknown;
  /** Stays below while the middle scrolls: the main button first, then "キャンセル". */
  foot?: ComponentChildren;
  /** What was started must end before the window can be closed. */
  busy?: boolean;
  /** As wide as a window may be; else only as wide as it must. */
  wide?: boolean;
  children: ComponentChildren;
}

export function Window({ title, onClose, foot, busy = false, wide = false, children }: WindowProps) {
  const id = useId();
  return (
    <Modal look={wide ? 'window window-wide' : 'window'} labelledby={id} onClose={() => !busy && onClose()}>
      <header class="window-head">
        <h2 id={id}>{title}</h2>
        <IconButton icon="close" label="閉じる" disabled={busy} onPress={onClose} />
      </header>
      <div class="window-middle">{children}</div>
      {foot && <footer class="window-foot">{foot}</footer>}
    </Modal>
  );
}
