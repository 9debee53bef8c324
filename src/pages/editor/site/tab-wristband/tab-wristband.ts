import { type ReadonlySignal, signal } from '@preact/signals';
import { type Bluetooth, createPavlokCore, type Status } from '../../../libraries/pavlok/core.ts';
import { inJapanese, isLinked, type Wristband } from '../../devices/wristband/index.ts';
import { serverLine } from '../../frame/server-events.ts';
import { ask, whyUnread } from '../../saving/request.ts';
import { pcToast } from '../../ui/index.ts';
import { wait } from './clock.ts';
import { createPulses, type PulseAnswer, type PulseRequest } from './pulses.ts';

/**
 * The streamer's Pavlok, with this tab holding the line to it. The member site sends the pulses of the rules that run
 * there to the tab that registered last, and forgets one that isn't heard of for a while.
 */

const RENEW_MS = 20_000;
const KEY_LIMIT_MS = 2000;

export interface TabWristband {
  now: ReadonlySignal<Wristband>;
  /** The program on the streamer's computer has a wristband of its own, and its lives use that one. */
  isProgramOpen: ReadonlySignal<boolean>;
  connect(): Promise<void>;
  /** A weak pulse. */
  test(): Promise<void>;
}

export function createTabWristband(bluetooth: Bluetooth | undefined): TabWristband {
  const now = signal<Wristband>({ state: 'disconnected', name: '', error: '' });
  const isProgramOpen = signal(false);
  const core = createPavlokCore(bluetooth, wait);
  const line = serverLine();
  const isHere = () => isLinked(core.status());
  const pulses = createPulses({ wristband: core, isReady: () => isHere() && line.connected, wait });
  /** Proves to the site whose line this is. Empty: the site has given none. */
  let key = '';
  /** How often the wristband has gone away. */
  let absences = 0;

  /** `claim`: from now on this tab, whichever it was before. */
  async function register(on: boolean, claim = false) {
    if (!key || !line.connected) return;
    const answer = await ask<{ ok?: boolean; appOpen?: boolean }>('POST', '/api/web/pavlok/reader', {
      body: { on, claim, socketId: line.id, key },
      keepalive: !on,
      // Then the next renewal goes out, and says the same.
      limitMs: RENEW_MS,
    });
    // Without a wristband its own trouble is shown, not the site's.
    if (!on || !isHere()) return;
    if (answer.ok) isProgramOpen.value = answer.data.appOpen === true;
    if (!answer.ok || !answer.data.ok)
      now.value = { ...now.peek(), error: whyUnread({ ...answer, ok: false, data: {} }) };
    else if (core.status().state === 'connected') now.value = { ...now.peek(), error: '' };
  }

  async function renew() {
    const before = absences;
    for (;;) {
      await wait(RENEW_MS);
      if (before !== absences) return;
      if (key) void register(true);
      // The site was too busy to give one. Without it gifts reach no wristband.
      else if (line.connected) void introduce();
    }
  }

  core.onState((status: Status) => {
    const wasHere = isLinked(now.peek());
    now.value = { ...status, error: inJapanese(status.error) };
    if (!isLinked(status)) {
      absences++;
      pulses.cancelAll();
      void register(false);
    } else {
      if (status.state === 'connected') void register(true, !wasHere);
      if (!wasHere) void renew();
    }
  });

  async function introduce() {
    key = '';
    const answer = await line
      .timeout(KEY_LIMIT_MS)
      .emitWithAck('pavlok:reader-key')
      .catch(() => null);
    if (typeof answer?.key !== 'string') return;
    key = answer.key;
    if (isHere()) void register(true, true);
  }
  line.on('connect', introduce);
  if (line.connected) void introduce();
  line.on('disconnect', () => {
    key = '';
    pulses.cancelAll();
  });
  line.on('pavlok:steps', async (request: PulseRequest, tell?: (answer: PulseAnswer) => void) => {
    tell?.(await pulses.run(request));
  });
  line.on('pavlok:cancel', ({ id, all }: { id?: string; all?: boolean }) => {
    if (all) pulses.cancelAll();
    else if (id) pulses.cancel(id);
  });
  addEventListener('pagehide', () => {
    void register(false);
    pulses.cancelAll();
    core.cancelConnect();
  });

  return {
    now,
    isProgramOpen,
    async connect() {
      const wasConnected = core.status().state === 'connected';
      const { ok } = await core.connect();
      if (ok && wasConnected) void register(true, true);
    },
    async test() {
      const { ok, error } = await core.send('vibe', 30);
      if (!ok) pcToast(error);
    },
  };
}
