import { numberOr } from '../../rules/values.ts';
import type { Services } from '../services.ts';
import type { Caller, Payload } from './page-commands.ts';

/** Sends what a sample viewer does down the road of a live event: it counts, and rules answer it while a set is live. */
export interface TestSends {
  /** Settles when the event is handled; nobody needs to wait. */
  testSend(payload: Payload, caller: Caller): Promise<void>;
}

const KIND_LABEL = { gift: 'ギフト', like: 'いいね', follow: 'フォロー', comment: 'コメント' };
type TestKind = keyof typeof KIND_LABEL;

export function createTestSends(
  services: Pick<Services, 'emitters' | 'gameServers' | 'gifts' | 'testEvents' | 'viewers'>,
): TestSends {
  function handle(kind: TestKind, username: string, setId: number | null): Promise<void> | void {
    const event = services.testEvents.makeTestEvent(kind);
    switch (kind) {
      case 'gift':
        return services.gifts.handleGiftEvent(username, setId, event);
      case 'like':
        return services.viewers.handleLikeEvent(username, setId, event);
      case 'follow':
        return services.viewers.handleFollowEvent(username, setId, event);
      case 'comment':
        return services.viewers.handleChatEvent(username, setId, event);
    }
  }

  return {
    async testSend(payload, caller) {
      const { kind, bypass } = payload;
      if (!isTestKind(kind)) return;
      const given = numberOr(payload.setId, null);
      const setId = Number.isInteger(given) ? given : null;
      const mismatch = bypass === true ? null : services.gameServers.checkRunningSetMismatch(setId);
      if (mismatch) {
        const actionName = `テスト送信：${KIND_LABEL[kind]}`;
        caller.blocked({ ...mismatch, actionName, kind: 'test', replay: { setId, kind } });
        return;
      }
      const { username } = caller;
      const handled = handle(kind, username, setId);
      services.emitters.emitLog(`▶️ テスト送信: ${kind}`, username);
      await handled;
    },
  };
}

function isTestKind(kind: unknown): kind is TestKind {
  return typeof kind === 'string' && Object.hasOwn(KIND_LABEL, kind);
}
