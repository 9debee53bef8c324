import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import type { WebSet } from '../../../../rules/editor/sets.ts';
import { useRowFocus } from '../../ui/index.ts';
import { openingSetId, openSet } from './open-set.ts';
import { SetCard } from './set-card.tsx';
import { gameLine } from './set-facts.ts';
import { setInUse, setMarks } from './set-marks.ts';
import { doCopySet, doDeleteSet, doToggleFavorite, saveCardRename } from './set-operations.ts';
import { doExportSet } from './share-codes.ts';

interface SetCardsProps {
  all: readonly WebSet[];
  shown?: readonly WebSet[];
  /** What a set was made for. */
  gameOf?(set: WebSet): string;
  /** For those that have no wide picture. */
  picture?: ComponentChildren;
}

export function SetCards({ all, shown = all, gameOf = gameLine, picture }: SetCardsProps) {
  const [renamed, setRenamed] = useState<number | null>(null);
  const { connected, running } = setMarks.value;
  const grid = useRowFocus<HTMLDivElement>();
  return (
    <div ref={grid} class="set-grid">
      {all
        // Half a typed name isn't taken away, whatever comes before its set meanwhile.
        .filter((set) => shown.includes(set) || set.id === renamed)
        .map((set) => (
          <SetCard
            key={set.id}
            set={set}
            game={gameOf(set)}
            picture={picture}
            isConnected={set.id === connected}
            isUsing={set.id === setInUse.value}
            isRunning={running.has(set.id)}
            isOpening={set.id === openingSetId.value}
            isRenaming={set.id === renamed}
            onOpen={() => openSet(set.id, set.name)}
            onStartRename={() => setRenamed(set.id)}
            onRename={(name) => {
              setRenamed(null);
              return saveCardRename(set, name);
            }}
            onFavorite={() => doToggleFavorite(set)}
            onCopy={() => doCopySet(set)}
            onExport={() => doExportSet(set)}
            onDelete={() => doDeleteSet(set)}
          />
        ))}
    </div>
  );
}
