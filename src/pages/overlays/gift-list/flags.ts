import { inkOn } from '../shared/colors.ts';
import { element } from '../shared/page-faces.ts';
import { esc } from '../shared/text.ts';
import { flagColorOf } from './cell.ts';
import type { ListRow } from './roulette-items.ts';
import { type FlagPage, state } from './state.ts';

/** Tabs and segments of flags without a colour. */
const FLAG_TAB_NEUTRAL = '#3a3a40';
const UNSORTED = 1e9;

interface Group {
  flagId: number | null;
  flagName: string;
  flagColor: string | null;
  sort: number;
  actions: ListRow[];
}

/** The streamer has named all others. */
const [NO_FLAG, NO_NAME] = ['未分類', '(フラグ)'];

/** The rules by flag, in the flags' order and each flag on pages of its own. Those without a flag come last. */
export function buildFlagPages(actions: readonly ListRow[], perPage: number): { pages: ListRow[][]; meta: FlagPage[] } {
  const groups = new Map<number | null, Group>();
  for (const action of actions) {
    const flagId = action.flagId ?? null;
    let group = groups.get(flagId);
    if (!group) {
      const { flagName, flagColor, flagSort } = action;
      group =
        flagId === null
          ? { flagId, flagName: NO_FLAG, flagColor: null, sort: Number.POSITIVE_INFINITY, actions: [] }
          : {
              flagId,
              flagName: flagName || NO_NAME,
              flagColor: flagColor ?? null,
              sort: flagSort ?? UNSORTED,
              actions: [],
            };
      groups.set(flagId, group);
    }
    group.actions.push(action);
  }

  const pages: ListRow[][] = [];
  const meta: FlagPage[] = [];
  for (const { flagId, flagName, flagColor, actions } of [...groups.values()].sort(inOrder)) {
    const count = Math.ceil(actions.length / perPage);
    for (let idx = 1; idx <= count; idx++) {
      pages.push(actions.slice((idx - 1) * perPage, idx * perPage));
      meta.push({ flagId, flagName, flagColor, idx, count });
    }
  }
  return { pages, meta };
}

function inOrder(a: Group, b: Group): number {
  if (a.sort !== b.sort) return a.sort < b.sort ? -1 : 1;
  return Number(a.flagId) - Number(b.flagId);
}

export function renderFlagTabs(meta: readonly FlagPage[]): void {
  const tabs = element('flagtabs');
  if (!tabs) return;
  const flags = meta.filter(({ idx }) => idx === 1);
  tabs.innerHTML = flags
    .map((flag) => {
      const name = esc(flag.flagName);
      const widest = name + placeText(flag.count, flag.count);
      const color = colorOf(flag);
      const isOurs = flag.flagName === NO_FLAG || flag.flagName === NO_NAME;
      return `<div class="flagtab"${isOurs ? '' : ' data-no-i18n'} data-fid="${flag.flagId}" data-name="${name}" data-widest="${widest}" style="--tabcolor:${color};--tabink:${inkOn(color)}">${name}</div>`;
    })
    .join('');
}

/** Marks the flag on show, and says which of its pages it is. */
export function updateFlagTabHL(): void {
  const shown = state.flagTabMeta?.[state.curPage];
  if (!shown) return;
  for (const tab of document.querySelectorAll<HTMLElement>('#flagtabs .flagtab')) {
    const isShown = tab.dataset.fid === String(shown.flagId);
    tab.classList.toggle('active', isShown);
    // Two texts, for the first is translated alone.
    tab.replaceChildren(tab.dataset.name ?? '', isShown ? placeText(shown.idx, shown.count) : '');
  }
}

function placeText(idx: number, count: number): string {
  return count > 1 ? ` (${idx}/${count})` : '';
}

/** The pages whose segments stand in the bar. */
let drawn: readonly FlagPage[] = [];

/** One segment for each page. */
export function renderFlagProgress(): void {
  const bar = element('flagprogress');
  if (!bar) return;
  const { arrange, flagprogress } = document.body.dataset;
  const isOn = arrange === 'flag-rotation' && flagprogress === '1' && state.curTotal > 1;
  const pages = (isOn && state.flagTabMeta) || [];
  if (pages !== drawn || bar.children.length !== pages.length) {
    bar.innerHTML = pages.map((page) => `<div class="seg" style="--segcolor:${colorOf(page)}"></div>`).join('');
    drawn = pages;
  }
  for (const [page, { classList }] of [...bar.children].entries()) classList.toggle('seg-on', page === state.curPage);
}

function colorOf(flag: FlagPage): string {
  return flagColorOf(flag) || FLAG_TAB_NEUTRAL;
}
