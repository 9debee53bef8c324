import { topTab } from '../../frame/tabs.ts';
import { Badge, Icon, useHeightAs } from '../../ui/index.ts';
import { ClipsView } from './clips/clips-view.tsx';
import { recordings } from './clips/recordings.ts';
import { num } from './formats.ts';
import { chooseInnerTab, INNER_TABS, type InnerTab, innerTab, stayHere } from './inner-tabs.ts';
import { BattlesView } from './lists/battles-view.tsx';
import { GiftsView } from './lists/gifts-view.tsx';
import { more } from './lists/period.ts';
import { StreamsView } from './lists/streams-view.tsx';
import { isNarrow } from './narrow.ts';
import { PeriodBar } from './period-bar.tsx';
import { ranking } from './ranking/ranking.ts';
import { RankingView } from './ranking/ranking-view.tsx';
import { ReviewView } from './review/review-view.tsx';
import { ViewerWindow } from './viewer/viewer-window.tsx';

const VIEWS = {
  people: RankingView,
  streams: StreamsView,
  gifts: GiftsView,
  battles: BattlesView,
  review: ReviewView,
};

/** The record: who came, what they gave, what was won, and the recordings. */
export function ViewersTab() {
  const tab = innerTab.value;
  const View = tab === 'clips' ? null : VIEWS[tab];
  const isSample = tab === 'people' && ranking.shown.value?.isSample;
  return (
    <div class="vw" onPointerDownCapture={stayHere} onKeyDownCapture={stayHere}>
      <header class="vw-head">
        <h1>記録</h1>
        {isSample && <Badge>見本</Badge>}
        <p>
          {recordings.isOffered.value
            ? '配信の録画と、来てくれた人・ギフト・バトルのまとめです。'
            : '来てくれた人のまとめです。アプリやサイトで配信したときの記録から作っています。'}
        </p>
      </header>
      <InnerTabs />
      <PeriodBar tab={tab} />
      <div class="vw-view" aria-busy={isOutdated(tab)}>
        {View && <View />}
        {/* What is being cut there isn't lost by a look at another part. */}
        <div hidden={tab !== 'clips'}>
          <ClipsView isShown={tab === 'clips' && topTab.value?.name === 'viewers'} />
        </div>
      </div>
      <ViewerWindow />
    </div>
  );
}

/** The figures are those of what was chosen before, until the next ones come. */
function isOutdated(tab: InnerTab): boolean {
  if (tab === 'clips' || tab === 'review') return false;
  const source = tab === 'people' ? ranking : more;
  return source.shown.value !== null && !source.isCurrent.value;
}

function InnerTabs() {
  const row = useHeightAs<HTMLElement>('--vw-tabs');
  const choose = (name: InnerTab) => {
    chooseInnerTab(name);
    // Scrolled away from the top, the next part begins at its own top, and the tab stays under the hand.
    const { current: box } = row;
    if (box) scrollTo(0, Math.min(scrollY, restingPlace(box)));
  };
  const names = (Object.keys(INNER_TABS) as InnerTab[]).filter((name) => INNER_TABS[name].isOffered());
  return (
    <nav ref={row} class="vw-tabs">
      {names.map((name) => {
        const { label, icon, count } = INNER_TABS[name];
        const number = count?.();
        return (
          <button
            key={name}
            type="button"
            class="vw-tab"
            aria-current={name === innerTab.value ? 'page' : undefined}
            onClick={() => choose(name)}
          >
            {!isNarrow.value && <Icon name={icon} />}
            {label}
            {number !== undefined && <small>{num(number)}</small>}
          </button>
        );
      })}
    </nav>
  );
}

/** How far the page is scrolled when the row begins to stick. */
function restingPlace(row: HTMLElement): number {
  const { parentElement: panel, previousElementSibling: head } = row;
  if (!panel || !head) return 0;
  const natural =
    head.getBoundingClientRect().bottom + scrollY + Number.parseFloat(getComputedStyle(head).marginBottom);
  return natural - Number.parseFloat(getComputedStyle(row).top);
}
