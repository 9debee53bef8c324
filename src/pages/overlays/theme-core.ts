import { createThemeRegistry } from './themes/registry.ts';

window.QvrTheme = createThemeRegistry(() => window.__QVR_THEME_NOW ?? Date.now());
