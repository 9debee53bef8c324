import type { ComponentChildren } from 'preact';
import { useErrorBoundary, useId } from 'preact/hooks';
import { IconButton } from '../parts/button.tsx';
import { Guarded } from '../parts/states.tsx';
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
  const name = typeof title === 'string' ? title : '画面';
  const looks = ['window', wide && 'window-wide', steady && 'window-steady', atEnd && 'window-end'];
  const look = looks.filter(Boolean).join(' ');
  return (
    <Modal look={look} labelledby={id} onClose={() => !busy && onClose()}>
      <header class="window-head">
        <h2 id={id}>
          <Title name={name}>{title}</Title>
        </h2>
        <IconButton icon="close" label="閉じる" disabled={busy} onPress={onClose} />
      </header>
      <Guarded name={name}>
        {beside ? (
          <div class="window-two">
            <div class="window-middle">{children}</div>
            <div class="window-middle">{beside}</div>
          </div>
        ) : (
          <div class="window-middle">{children}</div>
        )}
        {foot && <footer class="window-foot">{foot}</footer>}
      </Guarded>
    </Modal>
  );
}

/** Whatever it is made of: a mistake in it must not take the button beside it away. */
function Title({ name, children }: { name: string; children: ComponentChildren }) {
  const [error] = useErrorBoundary((thrown) => console.error(`${name}:`, thrown));
  return error ? name : children;
}
