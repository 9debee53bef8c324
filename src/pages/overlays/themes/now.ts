/** The time whose season themes and recommendations follow. A test has no window. */
export const themeNow = (): number => globalThis.window?.__QVR_THEME_NOW ?? Date.now();
