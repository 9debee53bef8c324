import { numberOr } from '../../../rules/values.ts';

/** The live's length when the server last had to correct the page, in whole seconds. Null: there is no live. */
let uptimeBaseSec: number | null = null;
let uptimeBaseAt = 0;

function uptime(): number {
  return uptimeBaseSec === null ? 0 : uptimeBaseSec + Math.floor((performance.now() - uptimeBaseAt) / 1000);
}

/** The page counts on by itself. It follows the server only when the two are apart, so that no second shows twice. */
export function followUptime(sent: unknown): void {
  const seconds = numberOr(sent, 0);
  if (seconds <= 0) {
    uptimeBaseSec = null;
    return;
  }
  const server = Math.floor(seconds);
  if (uptimeBaseSec !== null && Math.abs(server - uptime()) < 2) return;
  uptimeBaseSec = server;
  uptimeBaseAt = performance.now();
}

export function uptimeText(): string {
  return fmtUptime(uptime());
}

function fmtUptime(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds));
  return [whole / 3600, (whole / 60) % 60, whole % 60]
    .map((part) => String(Math.floor(part)).padStart(2, '0'))
    .join(':');
}

/** Until the count has its next second. A steady interval would drift over that moment, and show 5, 5 and 7. */
export function untilNextSecond(): number {
  return 1000 - ((performance.now() - uptimeBaseAt) % 1000);
}
