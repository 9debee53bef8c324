import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';
import type { WebSet } from '../../../../rules/editor/sets.ts';
import { TriggerPicture } from '../../rules/gifts/index.ts';
import { Icon, IconButton, Mark, Picture, TextField, timeText } from '../../ui/index.ts';
import { setNameId } from './kept-focus.ts';
import { setIconUrl, setThumbUrl, templateLine } from './set-facts.ts';

/** Until then a press on a name may be the first half of a double press, which renames the set. */
const RENAME_MS = 250;

interface SetCardProps {
  set: WebSet;
  /** What it was made for. May be empty. */
  game: string;
  /** For a set without a wide one. */
  picture?: ComponentChildren;
  isConnected: boolean;
  isRunning: boolean;
  isUsing: boolean;
  /** It was pressed, and the server has yet to open it. */
  isOpening: boolean;
  isRenaming: boolean;
  onOpen(): unknown;
  onStartRename(): unknown;
  /** Without a name the old one stays. */
  onRename(name: string): unknown;
  /** The focus has gone elsewhere. Absent: that is as good as Enter. */
  onLeaveName?(name: string): unknown;
  onFavorite(): unknown;
  onCopy(): unknown;
  onExport(): unknown;
  onDelete(): unknown;
}

export function SetCard(props: SetCardProps) {
  const { set, game, isConnected, isRunning, isUsing, isOpening, onOpen } = props;
  const { actionCount, favorite = false, updatedAt, icons = [] } = set;
  const look = isConnected ? 'set-connected' : isRunning ? 'set-running' : isUsing ? 'set-using' : '';
  const template = templateLine(set);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: keys have the name.
    <article class={`set-card ${look}`} aria-busy={isOpening} aria-labelledby={setNameId(set)} onClick={onOpen}>
      <div class="set-picture">
        <SetPicture {...props} />
        {isOpening && <span class="ring" />}
      </div>
      <div class="set-text">
        <SetName {...props} />
        {(game || template) && (
          <p class="set-game">
            {game && <span>{game}</span>}
            {template && <span>{template}</span>}
          </p>
        )}
        <div class="set-doing">
          <p class="set-icons">
            {icons.length === 0 && 'アクションなし'}
            {icons.map(({ name, ...trigger }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the first rules of a set have no other.
              <TriggerPicture key={index} {...trigger} rule={name} />
            ))}
          </p>
          {(isConnected || isRunning || isUsing) && (
            <p class="set-marks">
              {isConnected && <Mark kind="connected">配信中</Mark>}
              {isRunning && <Mark kind="running">マイクラ起動中</Mark>}
              {isUsing && <Mark kind="current">使用中</Mark>}
            </p>
          )}
        </div>
        <p class="set-facts">
          <span>{`${actionCount} アクション`}</span>
          {updatedAt && <span>{`更新 ${timeText(updatedAt)}`}</span>}
        </p>
      </div>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: presses beside the buttons do nothing. */}
      <fieldset class="set-buttons" aria-labelledby={setNameId(set)} onClick={(event) => event.stopPropagation()}>
        <IconButton
          icon={favorite ? 'pinned' : 'pin'}
          label="お気に入り（固定）"
          pressed={favorite}
          onPress={props.onFavorite}
        />
        <IconButton icon="copy" label="コピー" onPress={props.onCopy} />
        <IconButton icon="export" label="共有コードを書き出す" onPress={props.onExport} />
        <IconButton icon="trash" label="削除" danger onPress={props.onDelete} />
      </fieldset>
    </article>
  );
}

function SetName({ set, isRenaming, onOpen, onStartRename, onRename, onLeaveName = onRename }: SetCardProps) {
  const { name } = set;
  const opening = useRef<number | undefined>(undefined);
  const isDouble = useRef(false);
  if (isRenaming) {
    return (
      // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: presses in the field don't reach the card.
      <div class="set-rename" onClick={(event) => event.stopPropagation()}>
        <TextField
          bare
          dense
          startsFocused
          label="セット名"
          value={name}
          maxLength={100}
          onChange={() => {}}
          onCommit={onRename}
          onLeave={onLeaveName}
          onCancel={() => onRename('')}
        />
      </div>
    );
  }
  return (
    <h3>
      <button
        type="button"
        id={setNameId(set)}
        class="set-name"
        title={`${name}（ダブルクリックで名前変更）`}
        // The key that left the set is still held down, and doesn't open it again.
        onKeyDown={(event) => event.repeat && event.key === 'Enter' && event.preventDefault()}
        onPointerDown={() => {
          isDouble.current = opening.current !== undefined;
          clearTimeout(opening.current);
          opening.current = undefined;
        }}
        onClick={(event) => {
          event.stopPropagation();
          const isKey = event.detail === 0;
          if (isKey) onOpen();
          else if (isDouble.current) onStartRename();
          else {
            opening.current = setTimeout(() => {
              opening.current = undefined;
              onOpen();
            }, RENAME_MS);
          }
        }}
      >
        <span data-no-i18n>{name}</span>
      </button>
    </h3>
  );
}

/** A wide picture of the game, else a square one, else a star. */
function SetPicture({ set, picture }: SetCardProps) {
  return (
    <Picture address={setThumbUrl(set)} look="set-wide">
      {picture ?? (
        <Picture address={setIconUrl(set)} look="set-square">
          <Icon name="star" />
        </Picture>
      )}
    </Picture>
  );
}
