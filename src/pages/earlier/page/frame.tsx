import type { ComponentChildren } from 'preact';
import { Guarded, Questions, Toast } from '../../editor/ui/index.ts';
import { PageHeader } from './header.tsx';
import { LogPanel } from './log.tsx';
import { currentSet } from './streamer-data.ts';
import { setTopTab, TABS, type TopTab, topTab } from './tabs.ts';

interface FrameProps {
  /** Above the tabs, and in sight as long as they are. */
  banners?: ComponentChildren;
  /** At the header's end: the live, and the account. */
  children?: ComponentChildren;
  /** Beside the list of sets. */
  side?: ComponentChildren;
  panes: Record<TopTab, ComponentChildren>;
}

/** Everything that stands around the three panes. */
export function Frame({ banners, children, side, panes }: FrameProps) {
  const names = Object.keys(TABS) as TopTab[];
  const shown = topTab.value;
  return (
    <>
      <PageHeader title="Plumivo" tabs={TABS} shown={shown} onChoose={setTopTab} above={banners}>
        {children}
      </PageHeader>
      <main class="frame-tab page-body">
        {names.map((name) => (
          // What was shown stays: a preview that is taken away would load again.
          <div key={name} class="page-pane" hidden={name !== shown}>
            <Guarded name={TABS[name]}>{panes[name]}</Guarded>
          </div>
        ))}
        {side && (
          <aside class="page-side" hidden={shown !== 'game' || currentSet.value !== null}>
            {side}
          </aside>
        )}
      </main>
      <LogPanel />
      <Questions />
      <Toast />
    </>
  );
}
