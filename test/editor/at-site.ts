import { startPracticeTiktok } from '../../practice/tiktok.ts';
import { startStreamer } from '../streamer.ts';
import { AT_GAMES } from './studio.ts';

/** The member site's pages, of a streamer whose program is open beside them. For `usePractice`. */
export async function startAtSite(options: Partial<Parameters<typeof startStreamer>[0]> = {}) {
  const tiktok = await startPracticeTiktok();
  const streamer = await startStreamer({ ...tiktok, ...options });
  return {
    streamer,
    tiktok,
    url: streamer.site.url,
    kept: AT_GAMES,
    async close() {
      await streamer.close();
      await tiktok.close();
    },
  };
}
