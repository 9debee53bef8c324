import { clearDisplay, listenToEditor, render } from './ranking/intake.ts';
import { startLive } from './ranking/live.ts';
import { applySettings, applyWrapLook, updateTitle } from './ranking/look.ts';
import { startPreview } from './ranking/preview.ts';
import { isPreview } from './shared/address.ts';

listenToEditor();
window.RankingCore = { render, clearDisplay };

// The saved look before the first drawing, so that nothing jumps when the first data comes.
applyWrapLook();
updateTitle();
applySettings(window.__RANK_SETTINGS);

if (isPreview) startPreview();
else startLive();
