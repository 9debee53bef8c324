import { HttpRefusal } from '../../../common/ask-web.ts';
import { errorText } from '../../../common/error-text.ts';
import { asRecord } from '../../../rules/values.ts';
import type { Services } from '../../services.ts';
import { Refusal, type Routes } from '../route.ts';

const UNREACHED = { error: 'tts unreachable' };

/** How the live is read aloud, on all of the streamer's devices. */
export function speechRoutes(services: Pick<Services, 'log' | 'ttsApp'>): Routes {
  return {
    'GET /api/web/tts': { failed: UNREACHED },
    // This machine's reader hears the site's answer first, and has an "off" of its own.
    'PUT /api/web/tts': async ({ body }) => {
      try {
        return { settings: await services.ttsApp.save(asRecord(body.settings)) };
      } catch (error) {
        services.log.warn('tts', `読み上げの設定を保存できません: ${errorText(error)}`);
        throw new Refusal(error instanceof HttpRefusal ? error.status : 502, UNREACHED);
      }
    },
  };
}
