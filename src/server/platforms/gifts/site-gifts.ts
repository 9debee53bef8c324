import { errorText } from '../../../common/error-text.ts';
import { asList, asRecord } from '../../../rules/values.ts';
import { askSite } from '../../lib/ask-site.ts';
import type { Services } from '../../services.ts';

/** The list of a platform whose gifts only the member site knows. In place of one it says what the streamer can do. */
export async function fetchSiteGifts({ config, log }: Pick<Services, 'config' | 'log'>, platform: 'kick' | 'twitch') {
  const failed = (reason: string, error: string) => {
    log.warn('gift-picker', `${platform}: ${reason}`);
    return { gifts: [], platform, error };
  };
  try {
    const answer = asRecord(await askSite(config, `/api/gifts?platform=${platform}`));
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
