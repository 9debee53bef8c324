import type { RankingSettings } from '../../../rules/overlay/overlay-settings.ts';
import { isPreview } from '../shared/address.ts';
import type { RankingCore } from '../shared/page-faces.ts';
import { clearDisplay, listenToEditor, render } from './intake.ts';
import { startLive } from './live.ts';
import { applySettings, applyWrapLook, updateTitle } from './look.ts';
import { startPreview } from './preview.ts';

/**
 * The ranking of this document. It draws the viewers that it is handed into `wrap` (`PageElements`), and fits it to the
 * window. `settings`: the saved look, for the time until there is data.
 */
export function startRanking({
  settings,
  polls,
}: {
  settings: RankingSettings | undefined;
  polls: boolean;
}): RankingCore {
  listenToEditor();
  // Before the first drawing, so that nothing jumps when the first data comes.
  applyWrapLook();
  updateTitle();
  applySettings(settings);

  if (isPreview) startPreview();
  else startLive(polls);
  return { render, clearDisplay };
}
