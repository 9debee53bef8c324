/** New sets from something ready-made: a game's presets, and the member site's templates. */
import { PosterWall } from '../../editor/sets/games/templates/poster-wall.tsx';
import { TemplateList } from '../../editor/sets/games/templates/template-list.tsx';
import {
  openPosterWall,
  openTemplateModalAll,
  templateWindow,
} from '../../editor/sets/games/templates/template-windows.ts';
import { ListRow } from '../../editor/ui/index.ts';
import { gameCategories } from '../page/categories.ts';
import { GAMES, pluginSets, presetsOf } from './presets.ts';
import { PresetsWindow } from './presets-window.tsx';
import { createFromTemplate, followTemplates, openTemplatesOf, progress, READY_SETS } from './templates.ts';

export function startReadyMade(): void {
  followTemplates();
  void pluginSets.read();
}

/** Beside the list of sets. */
export function ReadyMadeSide() {
  const games = gameCategories.value.value?.filter(({ parent_id }) => !parent_id) ?? [];
  return (
    <>
      <nav aria-labelledby="presets">
        <h2 id="presets">ゲームプリセット</h2>
        {GAMES.map((game) => (
          <ListRow
            key={game}
            onPress={() => {
              presetsOf.value = game;
            }}
          >
            {game}
          </ListRow>
        ))}
      </nav>
      <nav aria-labelledby="templates">
        <h2 id="templates">テンプレート</h2>
        {games.map(({ id, name }) => (
          <ListRow key={id} onPress={() => openTemplatesOf(id)}>
            {name}
          </ListRow>
        ))}
        <ListRow icon="box" onPress={openTemplateModalAll}>
          すべてのテンプレート
        </ListRow>
        <ListRow icon="photo" onPress={openPosterWall}>
          All Game mods
        </ListRow>
      </nav>
    </>
  );
}

/** Stands once in the page. */
export function ReadyMadeWindows() {
  const { value: game } = presetsOf;
  const { value: shown } = templateWindow;
  return (
    <>
      {game && <PresetsWindow game={game} />}
      {shown?.is === 'posters' && <PosterWall from={READY_SETS.posters} onChoose={openTemplatesOf} />}
      {shown && shown.is !== 'posters' && (
        <TemplateList shown={shown} from={READY_SETS[shown.is]} create={createFromTemplate} progress={progress} />
      )}
    </>
  );
}
