import { startMyScreen } from './my-screen/index.ts';

/** My screen for every page: ours in the streaming software, and those of other hosts. */
window.MyScreenCore = startMyScreen({ polls: window.__MYSCREEN_NO_AUTOPOLL !== true });
