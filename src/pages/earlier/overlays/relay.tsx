import { signal } from '@preact/signals';
import { startStreamAddress } from '../../editor/frame/stream-address.tsx';
import { ask } from '../../editor/saving/request.ts';

/** The program's line to the member site, over which the streaming software gets the overlays. */
interface RelayStatus {
  /** The program tries to have one. */
  enabled: boolean;
  connected: boolean;
  viewUrl: string | null;
}

/** Null while it can't be read. */
const relay = signal<RelayStatus | null>(null);

export function followRelay(): void {
  void startStreamAddress(async () => {
    const answer = await ask<RelayStatus>('GET', '/api/overlay/relay-status');
    relay.value = answer.ok ? answer.data : null;
    return answer;
  });
}

export function RelayState() {
  return <span class="overlay-size">{wordsFor(relay.value)}</span>;
}

function wordsFor(status: RelayStatus | null): string {
  if (status?.viewUrl) return status.connected ? '中継接続中' : '接続中...';
  return status?.enabled ? '接続準備中...' : '未接続';
}
