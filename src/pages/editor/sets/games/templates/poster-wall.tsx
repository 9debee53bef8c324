import { useEffect } from 'preact/hooks';
import { Empty, Failed, Picture, Reading, Window } from '../../../ui/index.ts';
import { type ReadySets, readySets } from '../catalogue.ts';
import { closeTemplateModal, openTemplateModalByCategory } from './template-windows.ts';

interface PosterWallProps {
  from?: ReadySets;
  onChoose?(category: number): unknown;
}

/** Every game that has a poster. Each leads to its ready-made sets. */
export function PosterWall({ from = readySets, onChoose = openTemplateModalByCategory }: PosterWallProps) {
  useEffect(() => void from.read(), [from.read]);
  const posters = from.categories.value.filter(({ poster_url }) => poster_url);
  const { is } = from.state.value;
  return (
    <Window wide title="All Game mods" onClose={closeTemplateModal}>
      {posters.length > 0 ? (
        <div class="posters">
          {posters.map(({ id, name, poster_url }) => (
            <button key={id} type="button" class="poster" onClick={() => onChoose(id)}>
              <Picture address={poster_url} />
              <span data-no-i18n>{name}</span>
            </button>
          ))}
        </div>
      ) : is === 'reading' ? (
        <Reading />
      ) : is === 'failed' ? (
        <Failed text="カテゴリの取得に失敗しました" onRetry={from.read} />
      ) : (
        <Empty icon="photo" text="ポスターが設定されたカテゴリがありません" />
      )}
    </Window>
  );
}
