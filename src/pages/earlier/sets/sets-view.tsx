import { useState } from 'preact/hooks';
import { summarizeRules } from '../../../rules/editor/set-summary.ts';
import type { ActionSet } from '../../../rules/records.ts';
import { sendCommand } from '../../editor/frame/server-events.ts';
import { SetCard } from '../../editor/sets/my-sets/set-card.tsx';
import { setMarks } from '../../editor/sets/my-sets/set-marks.ts';
import { isImportOpen } from '../../editor/sets/my-sets/share-codes.ts';
import { Button, Empty, Reading } from '../../editor/ui/index.ts';
import { gameNameOf } from '../page/categories.ts';
import { goToSet, streamerData } from '../page/streamer-data.ts';
import { createEmptySet, deleteSet, renameSet } from './operations.ts';
import { exportSet } from './share-codes.ts';

/** All sets as cards. */
export function SetsView() {
  const sets = streamerData.value?.sets;
  return (
    <>
      <header class="sets-header">
        <h1>アクションセット</h1>
        <div class="sets-buttons">
          <Button kind="quiet" onPress={() => (isImportOpen.value = true)}>
            共有コードを取り込む
          </Button>
          {/* Before the page has its line, a press would be lost. */}
          <Button icon="plus" disabled={!sets} onPress={createEmptySet}>
            空のセットを新規作成
          </Button>
        </div>
      </header>
      {!sets && <Reading />}
      {sets?.length === 0 && <Empty icon="game" text="セットがありません。右のゲームプリセットから作成できます。" />}
      <div class="set-grid">
        {sets?.map((set) => (
          <Card key={set.id} set={set} />
        ))}
      </div>
    </>
  );
}

function Card({ set }: { set: ActionSet }) {
  const [isRenaming, setRenaming] = useState(false);
  /** A name that never reached the program. It waits in its field. */
  const [unsent, setUnsent] = useState<string | null>(null);
  const { connected, running } = setMarks.value;
  const { id, name, isFavorite, categoryName, templateName, updatedAt, createdAt, actions } = set;
  const icon = set.categoryIconUrl?.startsWith('/api/') ? set.categoryIconUrl : null;
  return (
    <SetCard
      set={{
        id,
        name: unsent ?? name,
        categoryName,
        templateName,
        categoryIconUrl: icon,
        favorite: isFavorite === 1,
        updatedAt: updatedAt || createdAt,
        ...summarizeRules(actions),
      }}
      game={categoryName ? `ゲーム：${gameNameOf(set)}` : ''}
      isConnected={id === connected}
      isRunning={running.has(id)}
      isUsing={false}
      isOpening={false}
      isRenaming={isRenaming}
      onOpen={() => goToSet(id)}
      onStartRename={() => setRenaming(true)}
      onRename={(typed) => {
        const isSent = renameSet(set, typed);
        setUnsent(isSent ? null : typed);
        setRenaming(!isSent);
      }}
      onLeaveName={() => setRenaming(unsent !== null)}
      onFavorite={() => sendCommand('setFavorite', { setId: id })}
      onCopy={() => sendCommand('copySet', { setId: id })}
      onExport={() => exportSet(set)}
      onDelete={() => deleteSet(set)}
    />
  );
}
