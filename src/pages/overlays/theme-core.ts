import { themeNow } from './themes/now.ts';
import { createThemeRegistry } from './themes/registry.ts';

window.QvrTheme = createThemeRegistry(themeNow);
