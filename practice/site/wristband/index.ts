import { randomUUID } from 'node:crypto';
import { pavlokDeviceSteps } from '../../../src/rules/steps.ts';
import { tellRoom } from '../../room/tell.ts';
import { feltOf } from '../../room/wristbands.ts';
import type { Site } from '../../site.ts';
import { visitorOf } from '../editor/visitor.ts';
import { isProgram, programOn } from '../program.ts';
import { ruleOf } from '../sets/rules.ts';

const LONGEST_RUN_MS = 60 * 60_000;

/** The wristband that a tab of the editor holds, and the gifts of a live that this site itself is connected to. */
export function mountWristband({ open, app, realtime, data, token }: Site): void {
  const keys = new Map<string, string>();
  /** The tab that gets the pulses, by its line. */
  let reader = '';

  realtime.on('connection', (socket) => {
    const { handshake, id } = socket;
    if (isProgram(socket) || visitorOf(handshake.headers.cookie, token) !== 'member') return;
    socket.on('pavlok:reader-key', (answer) => {
      const key = randomUUID();
      keys.set(id, key);
      answer({ key });
    });
    socket.on('disconnect', () => keys.delete(id));
  });

  app.post('/api/web/pavlok/reader', ({ body: { on, claim, socketId, key } }, response) => {
    if (!key || keys.get(socketId) !== key) {
      response.status(403).json({ ok: false, error: 'unknown key' });
      return;
    }
    if (on && (claim || !keys.has(reader))) reader = socketId;
    if (!on && reader === socketId) reader = '';
    response.json({ ok: true, appOpen: programOn(realtime) !== undefined });
  });

  /** What the imitated wristband of the page feels. */
  open.post('/wristbands/:name', ({ params: { name }, body: { felt } }, response) => {
    if (felt) void tellRoom(name, feltOf(felt));
    response.end();
  });

  open.post('/phone/press', async ({ body: { event, payload } }, response, next) => {
    const tab = realtime.sockets.sockets.get(reader);
    const say = (message: string) => response.json({ message });
    if (event === 'site:stop') {
      tab?.emit('pavlok:cancel', { all: true });
      say('');
    } else if (event === 'site:gift') {
      const plans = plansFor(payload.name);
      if (!tab) return say('腕輪とつながっているタブがありません');
      if (plans.length === 0) return say('開いているセットに、このギフトで腕輪が動くアクションがありません');
      const runs = plans.map((plan) =>
        tab
          .timeout(LONGEST_RUN_MS)
          .emitWithAck('pavlok:steps', { id: randomUUID(), plan })
          .catch(() => ({ ok: false })),
      );
      const failed = (await Promise.all(runs)).find(({ ok }) => !ok);
      say(failed ? (failed.error ?? '腕輪は最後まで動きませんでした') : '');
    } else next();
  });

  const plansFor = (gift: string) =>
    data
      .rows('actions')
      .filter(({ set_id, enabled }) => set_id === data.account('open_set').id && enabled)
      .map(ruleOf)
      .filter(({ triggerType, triggerData }) => triggerType === 'gift' && triggerData.giftName === gift)
      .map(({ repeatCount, delayMs, intervalMs, steps }) => {
        return { times: repeatCount, delayMs, intervalMs, steps: pavlokDeviceSteps(steps) };
      })
      .filter(({ steps }) => steps.some(({ type }) => type === 'pavlok'));
}
