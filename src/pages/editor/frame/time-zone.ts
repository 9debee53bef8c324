import { tell } from '../saving/request.ts';

/** The member site counts the streamer's days by it. */
export async function tellTimeZone() {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
  if (!timeZone) return;
  const { ok, status } = await tell('POST', '/api/web/timezone', { body: { timeZone } });
  if (!ok) console.warn(`[studio] 地域を送れませんでした（サイトの時刻で数えます）: ${status || '応答なし'}`);
}
