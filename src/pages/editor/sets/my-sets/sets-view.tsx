import { signal } from '@preact/signals';
import type { TargetedMouseEvent } from 'preact';
import { useState } from 'preact/hooks';
import type { WebSet } from '../../../../rules/editor/sets.ts';
import { Button, Empty, Failed, goOnAt, Icon, Picture, Reading } from '../../ui/index.ts';
import { arrangeSets } from './arrange-sets.ts';
import { newestAssets } from './asset-news.ts';
import { AssetsLine } from './assets-line.tsx';
import { setNameId } from './kept-focus.ts';
import { Panels } from './panels.tsx';
import { gameSets } from './real-sets.ts';
import { SetCards } from './set-cards.tsx';
import { setThumbUrl } from './set-facts.ts';
import { loadSets, sets, setsState } from './set-list.ts';
import { setMarks } from './set-marks.ts';
import { createEmptySet } from './set-operations.ts';
import { isImportOpen } from './share-codes.ts';

/** All sets as cards. */
export function SetsView() {
  const state = setsState.value;
  return (
    <>
      <header class="sets-header">
        <h1>アクションセット</h1>
        {state.is === 'failed' && sets.value && (
          <p class="sets-warning" role="status">
            <Icon name="warn" />
            {state.message}
          </p>
        )}
        <AssetsLine news={newestAssets.value} />
        <div class="sets-buttons">
          <Button kind="quiet" onPress={() => (isImportOpen.value = true)}>
            コードを取り込む
          </Button>
          <CreateButton />
        </div>
      </header>
      <Panels place="above-cards" />
      {gameSets.value ? (
        <SetGrid all={gameSets.value} />
      ) : state.is === 'failed' ? (
        <Failed text={state.message} onRetry={loadSets} />
      ) : (
        <Reading />
      )}
      {/* Drawn only when the list above is there, which would push it away under the streamer's hand. */}
      {(sets.value || state.is === 'failed') && <Panels place="below-cards" />}
    </>
  );
}

function CreateButton() {
  const [isBusy, setBusy] = useState(false);
  const create = async () => {
    setBusy(true);
    await createEmptySet();
    setBusy(false);
  };
  return (
    <Button icon="plus" busy={isBusy} onPress={create}>
      {isBusy ? '作成中…' : '空のセットを新規作成'}
    </Button>
  );
}

/** Also after a set was opened and left. */
const showsAll = signal(false);

function SetGrid({ all }: { all: readonly WebSet[] }) {
  if (all.length === 0) {
    return (
      <Empty
        icon="game"
        text="セットがありません。上の「ゲームを探す」から始めるか、「＋ 空のセットを新規作成」から作成できます。"
      />
    );
  }
  const { shown, hidden } = arrangeSets(all, setMarks.value);
  const isWhole = showsAll.value;
  const turn = ({ currentTarget: button }: TargetedMouseEvent<HTMLElement>) => {
    showsAll.value = !isWhole;
    const [first] = hidden;
    // The cards that come push the button out of sight, and so do those that go.
    setTimeout(() => {
      if (isWhole) button.scrollIntoView({ block: 'nearest' });
      else if (first) goOnAt(document.getElementById(setNameId(first))?.closest('article'));
    });
  };
  return (
    <>
      <SetCards all={all} shown={isWhole ? all : shown} />
      {(isWhole || hidden.length > 0) && (
        <button type="button" class="sets-more" onClick={turn}>
          {isWhole ? (
            '少なく表示'
          ) : (
            <>
              <span class="sets-more-pictures">
                {hidden
                  .filter(setThumbUrl)
                  .slice(0, 3)
                  .map((set) => (
                    <Picture key={set.id} address={setThumbUrl(set)} />
                  ))}
              </span>
              ほかのセットも見る
              <span class="sets-more-count">{`（あと ${hidden.length} 個）`}</span>
            </>
          )}
          <Icon name={isWhole ? 'shut' : 'open'} />
        </button>
      )}
    </>
  );
}
