import { LONGEST_TIMER_MS } from '../../common/longest-timer.ts';
import { numberOr } from '../../rules/values.ts';
import type { Covers } from '../desktop/cover.ts';
import { type CoverWindow, openCoverWindow } from './cover-window.ts';

/** A viewer's puzzle over the streamer's game. Whatever its page does, it goes away by itself. */
export interface Captcha {
  /** `sec`: what is left for the puzzle. An open one keeps its page, which gets the next puzzle by itself. */
  captchaOpen(url: string, sec: number): void;
  close(): void;
}

const USUAL_SEC = 40;
/** For the page to say how it went. */
const MORE_SEC = 10;
/** As a rule the page closes itself on Escape. */
const ESCAPE_MS = 1500;

export function createCaptcha(covers: Covers, log: (line: string) => void): Captcha {
  let captchaWin: CoverWindow | null = null;
  let captchaTimer: NodeJS.Timeout | undefined;
  let captchaEscTimer: NodeJS.Timeout | null = null;
  /** Asked for while the open one was on its way out. */
  let captchaReopen: { url: string; sec: number } | null = null;

  function openWindow(url: string) {
    const window = openCoverWindow(covers, {
      name: 'Captcha',
      address: url,
      takesInput: true,
      closeWord: 'qvr-captcha-close',
      onEscape: () => closeSoon(window),
      onGone() {
        if (captchaWin !== window) return;
        captchaWin = null;
        clearTimeout(captchaTimer);
      },
      log,
    });
    captchaWin = window;
  }

  function closeSoon(window: CoverWindow) {
    captchaEscTimer ??= setTimeout(() => {
      captchaEscTimer = null;
      const next = captchaReopen;
      captchaReopen = null;
      window.close();
      if (next && !captchaWin) captcha.captchaOpen(next.url, next.sec);
    }, ESCAPE_MS);
  }

  const captcha: Captcha = {
    captchaOpen(url, sec) {
      if (!/^https?:\/\//.test(url)) return;
      clearTimeout(captchaTimer);
      const limitMs = (Math.max(1, numberOr(sec, 0) || USUAL_SEC) + MORE_SEC) * 1000;
      captchaTimer = setTimeout(() => captchaWin?.close(), Math.min(limitMs, LONGEST_TIMER_MS));
      if (!captchaWin) openWindow(url);
      else if (captchaEscTimer) captchaReopen = { url, sec };
    },
    close() {
      captchaWin?.close();
    },
  };
  return captcha;
}
