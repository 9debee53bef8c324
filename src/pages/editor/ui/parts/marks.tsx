import type { ComponentChildren } from 'preact';
import { Icon, type IconName } from '../icon.tsx';

interface MarkProps {
  /** From the most to the least that goes on: a live is connected, a game runs, the set is the one in use. */
  kind: 'connected' | 'running' | 'current';
  children: ComponentChildren;
}

/** What a set is doing now. */
export function Mark({ kind, children }: MarkProps) {
  return (
    <span class={`mark mark-${kind}`}>
      <span class="mark-dot" />
      {children}
    </span>
  );
}

/** There is something that the streamer hasn't seen. */
export function NewsDot({ text }: { text: string }) {
  return <span class="news-dot" role="img" aria-label={text} title={text} />;
}

interface BadgeProps {
  /** "quiet" for what need not catch the eye, "amber" for what wants a look. */
  kind?: 'normal' | 'quiet' | 'amber';
  icon?: IconName | undefined;
  title?: string | undefined;
  children: ComponentChildren;
}

export function Badge({ kind = 'normal', icon, title, children }: BadgeProps) {
  return (
    <span class={`badge badge-${kind}`} title={title}>
      {icon && <Icon name={icon} />}
      {children}
    </span>
  );
}
