/** Who came, what they gave and what was won, after the show. */
export { ensureViewers } from './inner-tabs.ts';
export { ViewersTab } from './viewers-tab.tsx';
