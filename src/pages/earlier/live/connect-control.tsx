import { DropBanner } from '../../editor/live/connection/drop-banner.tsx';
import { setMarks } from '../../editor/sets/my-sets/set-marks.ts';
import { Button, Lamp } from '../../editor/ui/index.ts';
import { currentSet, streamerData } from '../page/streamer-data.ts';
import { connect, disconnect, hasDropped, isConnected, isWaiting } from './live.ts';

/** Whether the streamer is live, and which set the live counts for, whatever set is open meanwhile. */
export function ConnectControl() {
  const { value: isLive } = isConnected;
  const { value: waits } = isWaiting;
  const { connected } = setMarks.value;
  const counted = connected ? streamerData.value?.sets.find(({ id }) => id === connected) : currentSet.value;
  const status = isLive ? '接続中' : '未接続';
  return (
    <div class="live">
      <span class="live-set" title={counted?.name}>
        {counted ? `集計対象: ${counted.name}` : 'セット未選択'}
      </span>
      <Lamp is={isLive ? 'active' : waits ? 'pending' : 'idle'} word={status} />
      {status}
      {isLive ? (
        <Button kind="deciding" busy={waits} onPress={disconnect}>
          停止
        </Button>
      ) : (
        <Button kind="main" busy={waits} disabled={!waits && !currentSet.value} onPress={connect}>
          {waits ? '接続中...' : '接続'}
        </Button>
      )}
      {hasDropped.value && (
        <DropBanner
          text="TikTok接続が切断されました。再接続してください"
          onClose={() => {
            hasDropped.value = false;
          }}
        />
      )}
    </div>
  );
}
