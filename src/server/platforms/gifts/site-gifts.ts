import { errorText } from '../../../common/error-text.ts';
import { asList, asRecord } from '../../../rules/values.ts';
import { askSite } from '../../lib/ask-site.ts';
import type { Services } from '../../services.ts';

/** The list of a platform whose gifts only the member site knows. In place of one it says what the streamer can do. */
export async function fetchSiteGifts(
  { config, log, siteReads }: Pick<Services, 'config' | 'log' | 'siteReads'>,
  platform: 'kick' | 'twitch',
) {
  const failed = (reason: string, error: string) => {
    log.warn('gift-picker', `${platform}: ${reason}`);
    return { gifts: [], platform, error };
  };
  try {
    const path = `/api/gifts?platform=${platform}`;
    const answer = asRecord(await siteReads.read((signal) => askSite(config, path, undefined, { signal })));
    if (answer.platform === platform && asList(answer.gifts).length > 0) return answer;
    // An older site gives TikTok's gifts to whoever asks.
    return failed(
      'the member site has another list, or an empty one',
      'このサイトのギフト一覧を使えません（ログインし直すと直ることがあります）',
    );
  } catch (error) {
    return failed(errorText(error), 'ギフト一覧を取得できませんでした（通信を確認してください）');
  }
}
