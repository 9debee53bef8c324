/** What goes on, or wants a look. */
import type { ComponentChildren } from 'preact';
import { Icon } from '../icon.tsx';
import { usePress } from '../use-press.ts';

interface BandProps {
  kind: 'amber' | 'red';
  title: string;
  text: string;
  /** What puts it right. */
  action?: { label: string; onPress(): unknown } | undefined;
  /** After it: where else it leads. */
  children?: ComponentChildren;
}

export function Band({ kind, title, text, action, children }: BandProps) {
  const press = usePress(() => action?.onPress());
  return (
    <div class={`band band-${kind}`} role="status">
      <Icon name={kind === 'red' ? 'warn' : 'info'} />
      <p class="band-text">
        <strong>{title}</strong>
        <span>{text}</span>
      </p>
      {action && (
        <button type="button" class="button band-action" onClick={press}>
          {action.label}
        </button>
      )}
      {children}
    </div>
  );
}

interface ProgressProps {
  /** From 0 to 1. */
  part: number;
  /** With the percentage in it. */
  text: string;
}

export function Progress({ part, text }: ProgressProps) {
  return (
    <div class="progress">
      <progress value={part} aria-label={text} />
      <p>{text}</p>
    </div>
  );
}

export type SaveStateValue =
  | { is: 'unchanged' | 'saving' | 'saved' }
  /** It didn't work, or was left out on purpose; or something else was done. All stay until the next save. */
  | { is: 'failed' | 'refused' | 'done'; message: string };

interface SaveStateProps {
  state: SaveStateValue;
  /** What stands there before the first change, and after a save. */
  unchanged?: string;
  saving?: string;
  saved?: string;
}

const NEWS_ICONS = { failed: 'failed', refused: 'warn', done: 'check' } as const;

export function SaveState({ state, unchanged, saving = '保存中…', saved = '反映' }: SaveStateProps) {
  return (
    <p class={`save-state save-${state.is}`} role="status">
      {state.is === 'unchanged' && unchanged}
      {state.is === 'saving' && (
        <>
          <span class="ring" />
          {saving}
        </>
      )}
      {state.is === 'saved' && (
        <>
          <Icon name="check" />
          {saved}
        </>
      )}
      {'message' in state && (
        <>
          <Icon name={NEWS_ICONS[state.is]} />
          <span>{state.message}</span>
        </>
      )}
    </p>
  );
}
