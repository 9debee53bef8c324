import { topTab } from '../../frame/tabs.ts';
import { live } from '../../live/connection/index.ts';
import { lines } from '../../live/log/index.ts';
import { currentSetName } from '../../sets/my-sets/index.ts';

/** What this page knows of a fault, for the report. */

const MOST_ERRORS = 60;
const LONGEST_LOG = 8000;

const _clientErrBuf: string[] = [];

export function followErrors(): void {
  const add = (kind: string, message: string) => {
    _clientErrBuf.push(`${new Date().toLocaleTimeString('ja-JP')} ${kind} ${message}`);
    if (_clientErrBuf.length > MOST_ERRORS) _clientErrBuf.shift();
  };
  addEventListener('error', ({ message, filename, lineno }) => {
    add('エラー', filename ? `${message} @${filename}:${lineno}` : message);
  });
  addEventListener('unhandledrejection', ({ reason }) => {
    add('未処理', reason instanceof Error ? reason.message : String(reason));
  });
}

export function collectClientLog(): string {
  const isLive = Boolean(live.value.status?.connected.length || live.value.connecting);
  const state = [
    isLive ? '接続中' : '未接続',
    `集計対象: ${currentSetName.value || '(なし)'}`,
    `タブ: ${topTab.value?.label ?? '?'}`,
  ];
  const log = lines.value.map(({ text }) => text.trim()).join('\n');
  return [
    `userAgent: ${navigator.userAgent}`,
    `状況: ${state.join(' / ')}`,
    ...(_clientErrBuf.length > 0 ? ['--- 最近のスクリプトエラー ---', ..._clientErrBuf] : []),
    ...(log ? ['--- 画面のログ欄 ---', log.slice(-LONGEST_LOG)] : []),
  ].join('\n');
}
