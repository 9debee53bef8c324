import type { ActionSound } from '../../../rules/records.ts';
import { cutText, textOf } from '../../../rules/text.ts';
import { asList, asRecord, isRecord } from '../../../rules/values.ts';
import type { Services } from '../../services.ts';
import { type Asked, Refusal, type Routes } from '../route.ts';

const PICTURE_LIMIT_MS = 20_000;
const SOUND_LIMIT_MS = 30_000;

/** What a rule can be made of: gifts, pictures, sounds and games. */
export function choiceRoutes({ images }: Pick<Services, 'images'>): Routes {
  const notKept = {
    error: 'ingest failed',
    message: '画像をサイトへ登録できませんでした。少し待ってからもう一度お試しください。',
  };

  return {
    /** Gifts that only this streamer's viewers can send. */
    'GET /api/gifts/mine': { failed: { gifts: [], error: 'gifts unreachable' } },
    /** Gifts by their ids that no list has any more. */
    'GET /api/gifts/lookup': {
      failed: { gifts: [], error: 'gifts unreachable' },
      answer: ({ gifts }) => ({ gifts: asList(gifts).map((gift) => ({ ...asRecord(gift), retired: true })) }),
    },

    'GET /api/web/images/manifest': () => images.getMergedImageManifest(),
    /** One of the published pictures, for a rule or a roulette. The site keeps a copy, so that it is always there. */
    'POST /api/web/ingest-image': {
      async first({ body }) {
        if (!body.key) throw new Refusal(400, { error: 'key required' });
        const { images: published } = await images.getMergedImageManifest();
        if (published.some(({ key }) => key === body.key)) return;
        throw new Refusal(404, { error: 'not found', message: 'この画像が見つかりません' });
      },
      body: ({ body: { key } }) => ({ key }),
      timeLimitMs: PICTURE_LIMIT_MS,
      failed: notKept,
      answer({ url }) {
        if (!url) throw new Refusal(502, notKept);
        return { url };
      },
      local: ({ body: { key } }) => ({ url: key }),
    },
    /** A sound from elsewhere in the web. */
    'POST /api/web/ingest-sound': {
      first({ body }) {
        if (typeof body.url === 'string' && /^https?:\/\//.test(body.url)) return;
        throw new Refusal(400, { error: 'invalid url', message: 'この音源は保存できません' });
      },
      body: soundIn,
      timeLimitMs: SOUND_LIMIT_MS,
      failed: { error: 'ingest failed' },
      answer({ sound }) {
        if (!isRecord(sound)) throw new Refusal(502, { error: 'ingest failed' });
        return { sound };
      },
      local(asked) {
        const sound: ActionSound = { ...soundIn(asked), file: null, volume: 100, kind: 'url' };
        return { sound };
      },
    },

    'GET /api/web/send-games': {},
  };
}

function soundIn({ body: { url, name } }: Asked) {
  return { url: textOf(url ?? ''), name: cutText(textOf(name ?? ''), 200) };
}
