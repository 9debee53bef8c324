/** What stands in the place of things that are not there. */
import type { ComponentChildren } from 'preact';
import { useErrorBoundary } from 'preact/hooks';
import { Icon, type IconName } from '../icon.tsx';
import { Button } from './button.tsx';

interface EmptyProps {
  icon: IconName;
  /** One sentence that says the next step. */
  text: string;
  children?: ComponentChildren;
}

/** There is nothing yet. Only for a list that was read. */
export function Empty({ icon, text, children }: EmptyProps) {
  return (
    <div class="state">
      <Icon name={icon} />
      <p>{text}</p>
      {children}
    </div>
  );
}

/** What is read at once needs no words: they come a moment later. */
export function Reading({ text = '読み込み中…' }: { text?: string }) {
  return (
    <p class="reading">
      <span class="ring" />
      {text}
    </p>
  );
}

interface FailedProps {
  /** What didn't happen, then what to do. */
  text: string;
  onRetry?: (() => unknown) | undefined;
}

export function Failed({ text, onRetry }: FailedProps) {
  return (
    <div class="state" role="alert">
      <Icon name="unplugged" />
      <p>{text}</p>
      {onRetry && <Button onPress={onRetry}>もう一度読み込む</Button>}
    </div>
  );
}

interface GuardedProps {
  /** What it is to the streamer: "ゲーム". */
  name: string;
  children: ComponentChildren;
}

/** A mistake in drawing costs what stands inside, and not the page. */
export function Guarded({ name, children }: GuardedProps) {
  const [error, reset] = useErrorBoundary((thrown) => console.error(`${name}:`, thrown));
  return error ? <Failed text={`「${name}」を表示できませんでした。`} onRetry={reset} /> : children;
}
