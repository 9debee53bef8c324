import { useState } from 'preact/hooks';
import { summarizeRules } from '../../../rules/editor/set-summary.ts';
import type { ActionSet } from '../../../rules/records.ts';
import { sendCommand } from '../../editor/frame/server-events.ts';
import { SetCard } from '../../editor/sets/set-card.tsx';
import { setMarks } from '../../editor/sets/set-marks.ts';
import { isImportOpen } from '../../editor/sets/share-codes.ts';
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
          <Button icon="plus" onPress={createEmptySet}>
            空のセットを新規作成
          </Button>
        </div>
      </header>
      {!sets && <Reading />}
      {sets?.length === 0 && <Empty icon="game" text="セットがありません。右のゲームプリセットから作成できます。" />}
      {sets && <Cards sets={sets} />}
    </>
  );
}

function Cards({ sets }: { sets: readonly ActionSet[] }) {
  /** The set whose name is being typed, and how all of them stood when that began. */
  const [renamed, setRenamed] = useState<{ id: number; order: readonly number[] } | null>(null);
  const endRename = () => setRenamed(null);
  const isHeld = sets.some(({ id }) => id === renamed?.id);
  const placeOf = ({ id }: ActionSet) => (isHeld && renamed?.order.indexOf(id)) || 0;
  return (
    <div class="set-grid">
      {/* A card that moved would lose the focus, and what is typed with it. */}
      {[...sets]
        .sort((a, b) => placeOf(a) - placeOf(b))
        .map((set) => (
          <Card
            key={set.id}
            set={set}
            isRenaming={set.id === renamed?.id}
            onStartRename={() => setRenamed({ id: set.id, order: sets.map(({ id }) => id) })}
            onEndRename={endRename}
          />
        ))}
    </div>
  );
}

interface CardProps {
  set: ActionSet;
  isRenaming: boolean;
  onStartRename(): void;
  onEndRename(): void;
}

function Card({ set, isRenaming, onStartRename, onEndRename }: CardProps) {
  const { connected, running } = setMarks.value;
  const { id, name, isFavorite, categoryName, templateName, updatedAt, createdAt, actions } = set;
  const icon = set.categoryIconUrl?.startsWith('/api/') ? set.categoryIconUrl : null;
  return (
    <SetCard
      set={{
        id,
        name,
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
      onStartRename={onStartRename}
      onRename={(typed) => {
        onEndRename();
        renameSet(set, typed);
      }}
      onLeaveName={onEndRename}
      onFavorite={() => sendCommand('setFavorite', { setId: id })}
      onCopy={() => sendCommand('copySet', { setId: id })}
      onExport={() => exportSet(set)}
      onDelete={() => deleteSet(set)}
    />
  );
}
