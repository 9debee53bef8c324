import type { Socket } from 'socket.io-client';

/**
 * What viewers have paid for: gifts, for the site's games, and what rules let the site spin or draw. It waits while the
 * line is down, and goes out again after a silent line, which counts as open for up to 45 s.
 */
export interface PaidMessages {
  lineIsDown(): void;
  lineIsUp(): void;
  /** Whether it goes out later, by itself. False also for what nobody has paid for. */
  keeps(message: Message): boolean;
  haveGoneOut(messages: readonly Message[]): void;
}

export type Message = readonly [event: string, payload: unknown];

const PAID = ['gift:received', 'captcha:fire', 'wheel:fire', 'gacha:fire'];
/** Nobody understands what a game or an overlay shows later. */
const WAITS_MS = 5 * 60_000;
/** Games and overlays lose the site when we do. The longer it is away the rarer they try, but always within this. */
const PAGES_RETURN_MS = 6000;

/**
 * `whenHeard` calls back once the site has all that has gone out so far. It gives false when that can't be known. `lost` hears
 * of what has waited too long.
 */
export function createPaidMessages(
  openLine: () => Socket | null,
  whenHeard: (heard: () => void) => boolean,
  lost: (event: string) => void,
): PaidMessages {
  /** By the site. Each with the timer that gives it up. */
  const unheard = new Map<Message, NodeJS.Timeout>();
  let waitsSince: number | null = null;
  let pagesReturn: NodeJS.Timeout | undefined;

  function sendAll() {
    const line = openLine();
    // A line that fails twice in a moment comes up twice.
    if (!line || waitsSince === null) return;
    waitsSince = null;
    const messages = [...unheard.keys()];
    for (const [event, payload] of messages) line.emit(event, payload);
    paid.haveGoneOut(messages);
  }

  function forget(message: Message) {
    clearTimeout(unheard.get(message));
    unheard.delete(message);
  }

  const paid: PaidMessages = {
    lineIsDown() {
      clearTimeout(pagesReturn);
      waitsSince ??= performance.now();
    },
    lineIsUp() {
      const awayMs = waitsSince === null ? 0 : performance.now() - waitsSince;
      pagesReturn = setTimeout(sendAll, Math.min(2 * awayMs, PAGES_RETURN_MS));
    },
    keeps(message) {
      if (!PAID.includes(message[0])) return false;
      const giveUp = () => {
        forget(message);
        lost(message[0]);
      };
      unheard.set(message, setTimeout(giveUp, WAITS_MS));
      return waitsSince !== null;
    },
    haveGoneOut(messages) {
      const sent = messages.filter((message) => unheard.has(message));
      const forgetAll = () => sent.forEach(forget);
      if (sent.length > 0 && openLine() && !whenHeard(forgetAll)) forgetAll();
    },
  };
  return paid;
}
