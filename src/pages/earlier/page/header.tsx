import type { ComponentChildren } from 'preact';
import { ServerAway } from '../../editor/frame/alert.tsx';
import { isServerAway } from '../../editor/frame/server-events.ts';
import { useHeightAs } from '../../editor/ui/index.ts';

interface HeaderProps<Name extends string> {
  title: string;
  tabs: Readonly<Record<Name, string>>;
  shown: Name;
  onChoose(name: Name): unknown;
  /** In sight as long as the tabs are. */
  above?: ComponentChildren;
  /** At its end. */
  children?: ComponentChildren;
}

/** Stays in sight above everything: where one is, and where one can go. */
export function PageHeader<Name extends string>(props: HeaderProps<Name>) {
  const { title, tabs, shown, onChoose, above, children } = props;
  const header = useHeightAs<HTMLElement>('--header-height');
  return (
    <header ref={header} class="frame-header">
      {above}
      <div class="frame-line">
        <strong class="page-logo">{title}</strong>
        <nav class="frame-tabs">
          {(Object.keys(tabs) as Name[]).map((name) => (
            <button
              key={name}
              type="button"
              aria-current={name === shown ? 'page' : undefined}
              onClick={() => onChoose(name)}
            >
              {tabs[name]}
            </button>
          ))}
        </nav>
        <div class="frame-end">{children}</div>
      </div>
      {/* What is pressed meanwhile is lost. */}
      {isServerAway.value && <ServerAway />}
    </header>
  );
}
