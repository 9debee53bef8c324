import type { Express } from 'express';
import { textOf } from '../../../rules/text.ts';
import { asList, asRecord } from '../../../rules/values.ts';
import { httpError } from '../../lib/http-error.ts';
import { passFile } from '../../lib/pass-file.ts';
import { hasPlainPath } from '../../lib/site-path.ts';
import { withLocalPictures } from '../../lib/site-pictures.ts';
import type { Services } from '../../services.ts';
import { askForPage, TEMPLATE_WORDS } from './site-templates.ts';

type Fields = Readonly<Record<string, unknown>>;

interface SiteRead {
  failed: string;
  /** For an id that the site doesn't know. */
  missing?: string;
  /** Whoever asks gets it, so the site needn't know who. */
  isPublic?: true;
  answer(said: unknown): unknown;
}

/** What pages other than the editor's read of the member site, at the same address there. */
const READS: Readonly<Record<string, SiteRead>> = {
  '/api/templates': {
    failed: 'テンプレート一覧の取得に失敗しました',
    answer: (said) =>
      asList(said).map((one) => withLocalPictures('/api/templates', asRecord(one), ['thumbnail', 'poster'])),
  },
  '/api/templates/:id/share-code': {
    ...TEMPLATE_WORDS,
    answer(said) {
      const { share_code } = asRecord(said);
      if (typeof share_code !== 'string' || !share_code) throw httpError(502, '共有コードを取得できませんでした');
      return { share_code };
    },
  },
  '/api/categories': {
    failed: 'カテゴリ一覧の取得に失敗しました',
    answer: (said) => asList(said).map((one) => withLocalPictures('/api/categories', asRecord(one), ['poster'])),
  },
  '/api/sounds/trending': { failed: '人気の音の取得に失敗しました', isPublic: true, answer: soundList },
  '/api/sounds/library': { failed: 'ライブラリの取得に失敗しました', isPublic: true, answer: soundList },
};

const PICTURES = [
  '/api/templates/:id/thumbnail',
  '/api/templates/:id/poster',
  '/api/categories/:id/poster',
  '/api/categories/:id/icon',
];
const PICTURE_LIMIT_MS = 15_000;

/** The member site's templates, and the button that makes a set of one. */
export function mountTemplates(
  app: Express,
  services: Pick<Services, 'config' | 'gate' | 'siteReads' | 'templates'>,
): void {
  const { config } = services;
  const { requireAuth } = services.gate;

  for (const [address, { answer, isPublic, ...words }] of Object.entries(READS)) {
    app.get(address, requireAuth, async (request, response) => {
      const { path, query } = request;
      if (!hasPlainPath(request)) throw httpError(404, words.missing ?? words.failed);
      const mode = textOf([query.mode].flat()[0] || 'game');
      const sitePath = address === '/api/categories' ? `${path}?${new URLSearchParams({ mode })}` : path;
      response.json(answer(await askForPage(isPublic ? { ...config, AUTH_TOKEN: '' } : config, sitePath, words)));
    });
  }

  app.get(PICTURES, requireAuth, (request, response) => {
    if (!hasPlainPath(request)) return response.status(404).end();
    return passFile(services, response, config.MEMBER_SITE_URL + request.path, {
      headers: { authorization: `Bearer ${config.AUTH_TOKEN}` },
      timeLimitMs: PICTURE_LIMIT_MS,
      isLong: true,
    });
  });

  app.post('/api/templates/:id/create', requireAuth, async ({ params }, response) => {
    response.json({ success: true, ...(await services.templates.createSet(String(params.id))) });
  });
}

function soundList(said: unknown): Fields {
  const { source, attribution, updatedAt, count, items } = asRecord(said);
  const sounds = asList(items);
  return {
    source: source || '',
    attribution: attribution || '',
    updatedAt: updatedAt ?? null,
    count: typeof count === 'number' ? count : sounds.length,
    items: sounds,
  };
}
