import type { ComponentChildren } from 'preact';
import { useId } from 'preact/hooks';
import { IconButton } from '../parts/button.tsx';
import { Modal } from './modal.tsx';

interface WindowProps {
  /** A text, or what stands in its place. */
  title: ComponentChildren;
  /** Its own button, Escape, or a press beside the window. The window stays until its owner no longer draws it. */
  onClose(): unknown;
  /** Stays below while the middle scrolls: the main button first, then "キャンセル". */
  foot?: ComponentChildren;
  /** What was started must end before the window can be closed. */
  busy?: boolean;
  /** As wide as a window may be; else only as wide as it must. */
  wide?: boolean;
  /** Keeps its height, whatever comes or goes in it. */
  steady?: boolean;
  /** Along the page's end, as high as the page. */
  atEnd?: boolean;
  /** The second and larger half of a wide window. Each half scrolls alone. */
  beside?: ComponentChildren;
  children: ComponentChildren;
}

export function Window({
  title,
  onClose,
  foot,
  busy = false,
  wide = false,
  steady = false,
  atEnd = false,
  beside,
  children,
}: WindowProps) {
  const id = useId();
  const looks = ['window', wide && 'window-wide', steady && 'window-steady', atEnd && 'window-end'];
  const look = looks.filter(Boolean).join(' ');
  return (
    <Modal look={look} labelledby={id} onClose={() => !busy && onClose()}>
      <header class="window-head">
        <h2 id={id}>{title}</h2>
        <IconButton icon="close" label="閉じる" disabled={busy} onPress={onClose} />
      </header>
      {beside ? (
        <div class="window-two">
          <div class="window-middle">{children}</div>
          <div class="window-middle">{beside}</div>
        </div>
      ) : (
        <div class="window-middle">{children}</div>
      )}
      {foot && <footer class="window-foot">{foot}</footer>}
    </Modal>
  );
}
