import { textOf } from '../../rules/text.ts';
import { asRecord, numberOr } from '../../rules/values.ts';
import type { Services } from '../services.ts';
import { editCommands } from './edit-commands.ts';
import { answerCommands, type Caller, type PageCommands } from './page-commands.ts';

/** Shows the streamer's own pages the sets when they connect, and lets them set things off. Overlays only watch. */
export function mountRealtimeCommands(
  services: Pick<
    Services,
    | 'actionMedia'
    | 'config'
    | 'connectionManager'
    | 'counters'
    | 'db'
    | 'emitters'
    | 'live'
    | 'log'
    | 'manualRun'
    | 'mcPool'
    | 'metrics'
    | 'overlayData'
    | 'overlayPush'
    | 'realtime'
    | 'setRemoval'
    | 'shell'
    | 'testSends'
  >,
): void {
  const commands = ownerCommands(services);
  const edits = editCommands(services);
  services.realtime.onConnection((connection) => {
    const { socket, streamerId, readsSets } = connection;
    if (streamerId === null) return;
    answerCommands(services, connection, 'owner', { ...commands, ...edits.owner });
    answerCommands(services, connection, 'account', edits.account);
    socket.on('applyUpdate', () => {
      services.log.log('updater', '「再起動して適用」押下 → main へ適用を依頼');
      services.shell.send({ type: 'apply-update' });
    });
    socket.on('connect-tiktok', (sent: unknown) => {
      const { username, setId } = asRecord(sent);
      void services.connectionManager.connectTikTokCore(
        { streamerId, username: textOf(username ?? ''), setId: numberOr(setId, null), platform: 'tiktok', once: true },
        (line) => socket.emit('log', line),
      );
    });
    socket.on('disconnect-tiktok', (username: unknown) =>
      services.connectionManager.disconnectPrimary(streamerId, textOf(username ?? '')),
    );
    if (readsSets) {
      socket.emit('setsChanged');
      return;
    }
    const data = services.db.getStreamerData(streamerId);
    if (data) socket.emit('streamerUpdate', data);
  });
}

function ownerCommands(services: Parameters<typeof mountRealtimeCommands>[0]): PageCommands {
  /** The set whose numbers the overlays show, whatever set the page has open. */
  function shownSet(caller: Caller, purpose: string): number | null {
    const setId = services.overlayData.resolveOverlaySetId();
    if (setId === null) caller.tell(`⚠️ ${purpose}: 対象セットがありません`);
    return setId;
  }

  return {
    manualExecute: (payload, caller) => services.manualRun.manualExecute(payload, caller),
    galleryExecute: (payload, caller) => services.manualRun.galleryExecute(payload, caller),
    testSend(payload, caller) {
      void services.testSends.testSend(payload, caller);
    },

    // These say whether they were carried out.
    resetGoal(_, caller) {
      const setId = shownSet(caller, 'ゴールリセット');
      if (setId !== null) services.counters.resetGoal(setId, caller);
      return setId !== null;
    },
    resetWin(_, caller) {
      const setId = shownSet(caller, 'winリセット');
      if (setId !== null) services.counters.resetWin(setId, caller);
      return setId !== null;
    },
    counterAdjust({ kind, delta }, caller) {
      const setId = shownSet(caller, '補正');
      if (setId === null || (kind !== 'win' && kind !== 'goal')) return false;
      return services.counters.adjust(setId, kind, delta, caller);
    },

    resetTiktokData(_, { username }) {
      services.metrics.resetTiktokData();
      services.overlayPush.relayNotify();
      services.emitters.emitLog('🔁 TikTokデータ（いいね/コイン/フォロー）をリセットしました', username);
      return true;
    },
    resetUptime(_, { username }) {
      services.live.resetUptime();
      services.overlayPush.relayNotify();
      services.emitters.emitLog('🔁 配信時間をリセットしました', username);
      return true;
    },
  };
}
