import { asList, isRecord } from '../../../rules/values.ts';
import { toldStatus } from '../../lib/http-error.ts';
import { withLocalPictures } from '../../lib/site-pictures.ts';
import type { Services } from '../../services.ts';
import type { OpenSets } from '../open-sets.ts';
import { Onward, Refusal, type Routes, type SiteFile, type SiteRoute } from '../route.ts';

const IMPORT_LIMIT_MS = 30_000;

/** What sets are made from: games, ready-made templates, and codes that friends have sent. */
export function gameRoutes({ db, shareCodes }: Pick<Services, 'db' | 'shareCodes'>, openSets: OpenSets): Routes {
  const picture: SiteFile = { file: true, freshSec: 3600 };
  const newSet: SiteRoute = {
    pull: 'set-create',
    inLanguage: true,
    failed: { error: 'failed', message: '作成に失敗しました' },
    answer(said) {
      if (openSets.isSiteMode()) return said;
      // The page would open whatever set has that number here.
      const made = db.findSetByRemoteId(said.setId);
      if (made) return { ...said, setId: made.id };
      throw new Refusal(502, { error: 'not here', message: 'セットを読み込めませんでした。通信を確認してください。' });
    },
  };
  const gameFile: SiteFile = { file: true };
  const ofSet: SiteRoute = {
    local() {
      // The set that has this number at the site is another one.
      throw new Refusal(503, { error: 'offline' });
    },
  };

  return {
    'GET /api/web/categories': {
      failed: { error: 'カテゴリの取得に失敗しました' },
      each: (category) => withLocalPictures('/api/web/categories', category, ['icon', 'poster']),
    },
    'GET /api/web/categories/:id/icon': picture,
    'GET /api/web/categories/:id/poster': picture,

    'GET /api/web/templates': {
      failed: { error: 'テンプレートの取得に失敗しました' },
      each: (template) => ({
        ...withLocalPictures('/api/web/templates', template, ['thumbnail', 'poster']),
        ...(isRecord(template.category) && {
          category: withLocalPictures('/api/web/categories', template.category, ['icon']),
        }),
      }),
    },
    'GET /api/web/templates/:id/thumbnail': picture,
    'GET /api/web/templates/:id/poster': picture,
    'GET /api/web/templates/:id/share-code': {
      inLanguage: true,
      failed: { error: 'failed', message: '作成に失敗しました' },
    },
    'GET /api/web/templates/:id/preview': {},

    'GET /api/web/sets/:id/export-code': {
      failed: { error: 'export failed' },
      answer(said, { params }) {
        const setId = openSets.findSet(params.id);
        return setId === null ? said : { ...said, code: shareCodes.withServerSpec(said.code, setId) };
      },
      local: ({ params }) => new Onward(`/api/sets/${encodeURIComponent(params.id ?? '')}/export-code`),
    },
    'POST /api/web/sets/import-code': {
      pull: 'set-import',
      inLanguage: true,
      timeLimitMs: IMPORT_LIMIT_MS,
      first({ body }) {
        try {
          shareCodes.readDocument(body.code);
        } catch (error) {
          // What the site has made of it would come here. Whatever else is wrong with a code, the site says.
          if (toldStatus(error) === 413) throw error;
        }
      },
      failed: { error: 'import failed', message: '取り込めませんでした' },
      answer: (said, { body }) => ({
        ...said,
        ...shareCodes.completeSet(body.code, openSets.awaitSet(said.setId)),
      }),
      local({ body }) {
        const { setId, actionCount, droppedActions, willDownloadAssets } = shareCodes.importCode(body.code);
        return { setId, actionCount, droppedActions, willDownloadAssets };
      },
    },
    /** The site has made a set of the code, and its answer got lost on the way. */
    'POST /api/web/sets/:id/complete': async ({ params, body }) => {
      await openSets.bringSet(params.id);
      return shareCodes.completeSet(body.code, openSets.awaitSet(params.id));
    },
    /** What a template is made of, to take single rules from it. */
    'POST /api/web/share-code/parse': ({ body }) => {
      const { set, actions } = shareCodes.readDocument(body.code);
      return { set, actions: asList(actions) };
    },

    'GET /api/web/game-popularity': {},
    'GET /api/web/roblox/default-set': {},
    'POST /api/web/games/:id/new-set': newSet,
    'POST /api/web/send-games/:id/new-set': newSet,
    'POST /api/web/roblox/new-set': newSet,
    'POST /api/web/real/new-set': newSet,

    // Games that run in a browser. The site plays their rules itself.
    'GET /api/web/games/:id': {},
    'PUT /api/web/games/:id': {},
    'GET /api/web/games/:id/set/:setId': ofSet,
    'PUT /api/web/games/:id/set/:setId': ofSet,
    // They are rules of the set too, with sounds and a place on the gift list.
    'PUT /api/web/games/:id/set/:setId/rules': { ...ofSet, pull: 'game-rules' },
    'PUT /api/web/games/:id/set/:setId/rules/:rule/enabled': { ...ofSet, pull: 'game-rules' },
    'POST /api/web/games/:id/command': {},
    'GET /quillhop/*file': gameFile,
    'GET /corvimesh/*file': gameFile,
    'GET /zibblet/*file': gameFile,
    'GET /counter/*file': gameFile,
    'GET /mobile-thumbs/*file': gameFile,
    'GET /m/qr.svg': gameFile,
    /** What the games draw their gift lists with. */
    'GET /gift-list-core.js': gameFile,
    'GET /font-core.js': gameFile,

    /** The number of the counter game. */
    'GET /api/web/counter': { set: 'told', ...ofSet },
    'POST /api/web/counter': { set: 'told', ...ofSet },
    'GET /api/web/counter/press-qr.svg': { file: true },
  };
}
