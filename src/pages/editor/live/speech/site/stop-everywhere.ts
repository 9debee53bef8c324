import { tell } from '../../../saving/request.ts';
import { ttsMsg } from '../messages.ts';
import { browserReader } from './site-scripts.ts';

/** Here, and wherever else the live is read. */
export async function stopEverywhere(): Promise<void> {
  browserReader().stop();
  const { ok, status } = await tell('POST', '/api/web/tts/stop', { body: {} });
  if (ok) ttsMsg('止めて、待ちを消しました（配信画面も）');
  else ttsMsg(status ? '止められませんでした。もう一度押してください' : '止められませんでした（通信エラー）');
}
