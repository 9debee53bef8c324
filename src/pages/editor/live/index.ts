/** Whether the streamer is live, with which set, and what fits together. */
export { ConnectControl } from './connect-control.tsx';
export { DisconnectBanner } from './disconnect-banner.tsx';
export { doToggleService, live, startLive } from './live.ts';
