/** What holds other things together. */
import type { ComponentChildren } from 'preact';
import { Icon, type IconName } from '../icon.tsx';
import { usePress } from '../use-press.ts';

interface LampProps {
  /** Only `pending` is under way and turns; `waiting` is for the streamer, or for whoever is missing. */
  is: 'idle' | 'pending' | 'waiting' | 'active' | 'bad';
  /** The state in words: its tooltip, and for the ear. */
  word: string;
}

/** How a server or a game is. */
export function Lamp({ is, word }: LampProps) {
  return <span class={`lamp lamp-${is} ${is === 'pending' ? 'ring' : ''}`} role="img" aria-label={word} title={word} />;
}

interface PanelProps {
  title: string;
  lamp?: LampProps | undefined;
  /** Its one button. */
  action?: ComponentChildren;
  children?: ComponentChildren;
}

/** One thing of the side column. */
export function Panel({ title, lamp, action, children }: PanelProps) {
  return (
    <section class="panel">
      <header class="panel-head">
        {lamp && <Lamp {...lamp} />}
        <h3>{title}</h3>
        {action}
      </header>
      {children}
    </section>
  );
}

interface FoldProps {
  title: string;
  /** How many things are inside, or a sign for them. */
  count?: ComponentChildren;
  startsOpen?: boolean;
  onToggle?(isOpen: boolean): unknown;
  children: ComponentChildren;
}

/** Settings that are seldom needed. */
export function Fold({ title, count, startsOpen = false, onToggle, children }: FoldProps) {
  return (
    <details class="fold" open={startsOpen} onToggle={({ currentTarget: { open } }) => onToggle?.(open)}>
      <summary>
        <span class="fold-title">{title}</span>
        {count !== undefined && <span class="fold-count">{count}</span>}
        <Icon name="open" />
      </summary>
      <div class="fold-inside">{children}</div>
    </details>
  );
}

interface ListRowProps {
  current?: boolean;
  icon?: IconName | undefined;
  count?: number | undefined;
  disabled?: boolean;
  onPress(): unknown;
  children: ComponentChildren;
}

/** One of several places to go to: a slot, a shelf. */
export function ListRow({ current = false, icon, count, disabled = false, onPress, children }: ListRowProps) {
  return (
    <button
      type="button"
      class="list-row"
      aria-current={current}
      disabled={disabled}
      onClick={usePress(() => onPress())}
    >
      {icon && <Icon name={icon} />}
      <span class="list-row-name">{children}</span>
      {count !== undefined && <span class="list-row-count">{count}</span>}
    </button>
  );
}

interface ListLinkProps {
  /** Opens in the streamer's own browser. */
  href: string;
  icon?: IconName | undefined;
  children: ComponentChildren;
}

/** Among them, a way out of the program. */
export function ListLink({ href, icon, children }: ListLinkProps) {
  return (
    <a class="list-row" href={href} target="_blank" rel="noreferrer">
      {icon && <Icon name={icon} />}
      <span class="list-row-name">{children}</span>
      <span class="list-row-count">↗</span>
    </a>
  );
}
