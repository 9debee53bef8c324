/*
 * Shows the categories that have a picture as a wall of buttons, and a press hands the category's
 * id on to the window of its templates. The list comes from shared signals, which the load on
 * mounting fills.
 */
import { useEffect } from 'preact/hooks';
import { Empty, Failed, Picture, Reading, Window } from '../../ui/index.ts';
import { categories, gamesState, gpLoad } from '../catalogue.ts';
import { closeTemplateModal, openTemplateModalByCategory } from './template-windows.ts';

/** Every game that has a poster. Each leads to its ready-made sets. */
export function PosterWall() {
  useEffect(() => void gpLoad(), []);
  // A category whose address is empty or null drops out here. Only when none is left does the
  // loading state decide what is shown.
  const posters = categories.value.filter(({ poster_url }) => poster_url);
  const { is } = gamesState.value;
  return (
    <Window wide title="All Game mods" onClose={closeTemplateModal}>
      {posters.length > 0 ? (
        <div class="posters">
          {posters.map(({ id, name, poster_url }) => (
            <button key={id} type="button" class="poster" onClick={() => openTemplateModalByCategory(id)}>
              <Picture address={poster_url} />
              <span data-no-i18n>{name}</span>
            </button>
          ))}
        </div>
      ) : is === 'reading' ? (
        <Reading />
      ) : is === 'failed' ? (
        <Failed text="カテゴリの取得に失敗しました" onRetry={gpLoad} />
      ) : (
        <Empty icon="photo" text="ポスターが設定されたカテゴリがありません" />
      )}
    </Window>
  );
}
