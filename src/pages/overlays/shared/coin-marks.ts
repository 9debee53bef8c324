import type { CoinSource } from '../../../rules/matching/trigger-match.ts';

/** Whose money it is, small: TikTok's note, Twitch's speech bubble, YouTube's play button. */
export const COIN_MARK: Readonly<Record<CoinSource, string>> = {
  tiktok:
    '<svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="3.4" aria-hidden="true"><path d="M13.5 2.5v13a4 4 0 1 1-4-4"/><path d="M13.5 2.5a6 6 0 0 0 6 6"/></svg>',
  bits: '<svg viewBox="0 0 24 24" fill="currentColor" aria-hidden="true"><path fill-rule="evenodd" d="M5.5 2L2 5.8V18h4.5v4l4-4H14l8-8V2zm14 7l-3.5 3.5h-4L9 15.3V12.5H6V4.5h13.5zM11 6.5h2.2v4.5H11zm4.8 0H18v4.5h-2.2z"/></svg>',
  superchat:
    '<svg viewBox="0 0 24 24" aria-hidden="true"><rect x="1" y="4.5" width="22" height="15" rx="4.5" fill="currentColor"/><path d="M9.8 8.3v7.4l6.4-3.7z" fill="#0d1117"/></svg>',
};
