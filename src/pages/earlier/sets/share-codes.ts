import type { ActionSet } from '../../../rules/records.ts';
import { ask, LONG_LIMIT_MS, reasonOf } from '../../editor/saving/request.ts';
import { codeIn, isImportOpen, type SharedCode, sharedCode } from '../../editor/sets/my-sets/share-codes.ts';
import { appAlert } from '../../editor/ui/index.ts';
import { goToNewSet } from '../page/streamer-data.ts';
import { startImportAssetProgress } from './import-banner.tsx';

export async function exportSet({ id, name }: ActionSet): Promise<void> {
  const answer = await ask<SharedCode>('GET', `/api/sets/${id}/export-code`, { limitMs: LONG_LIMIT_MS });
  if (!answer.ok) return void appAlert(reasonOf(answer, '共有コードの生成に失敗しました'));
  const heading = `セット「${name}」の共有コード（${answer.data.actionCount}アクション）`;
  sharedCode.value = { ...answer.data, heading };
}

interface Imported {
  setId: number;
  switchbotNeedsSetup: boolean;
  willDownloadAssets: boolean;
}

/** Empty when the set is there, else why it isn't. */
export async function importCode(pasted: string): Promise<string> {
  const code = codeIn(pasted);
  if (!code) return '共有コードを貼り付けてください';
  const answer = await ask<Imported>('POST', '/api/sets/import-code', { body: { code }, limitMs: LONG_LIMIT_MS });
  if (!answer.ok) {
    return reasonOf(answer, answer.status ? '取り込みに失敗しました' : '取り込みに失敗しました（通信エラー）');
  }
  const { setId, switchbotNeedsSetup, willDownloadAssets } = answer.data;
  if (switchbotNeedsSetup) {
    void appAlert('SwitchBotの機器/シーンの選択が必要です。ステップエディタで選び直してください');
  }
  if (willDownloadAssets) startImportAssetProgress(setId);
  // Whoever has closed the window is at something else.
  if (isImportOpen.peek()) goToNewSet(setId);
  return '';
}
