import { gameWindow } from './make-set.ts';
import { PosterWall } from './templates/poster-wall.tsx';
import { TemplateList } from './templates/template-list.tsx';
import { templateWindow } from './templates/template-windows.ts';
import { InfoWindow } from './window/info-window.tsx';
import { OwnSetsWindow } from './window/own-sets-window.tsx';

/** Stands once in the page. */
export function GameWindows() {
  const { value: game } = gameWindow;
  const { value: templates } = templateWindow;
  return (
    <>
      {game && (game.is === 'info' ? <InfoWindow {...game} /> : <OwnSetsWindow {...game} />)}
      {templates && (templates.is === 'posters' ? <PosterWall /> : <TemplateList shown={templates} />)}
    </>
  );
}
