import type { Express, Router } from 'express';
import { isForGuest } from '../data/asking.ts';
import type { StreamerData } from '../data/streamer-data.ts';

/** Newest first, down to the day on which it all began. */
const NEWS = [
  ['2026-12-28', 'new', '2.14.0', '福袋を追加しました', 'Lucky bags'],
  ['2026-12-28', 'imp', '2.14.0', 'ランキングの並び替えをなめらかにしました', 'Smoother rankings'],
  ['2026-12-20', 'fix', '2.13.2', '再接続のあとに音が重なる問題を直しました'],
  ['2026-12-12', 'new', '2.13.0', '年越しカウントダウンを追加しました', 'New Year countdown'],
  ['2026-12-02', 'info', '', '年末年始のお問い合わせについて'],
  ['2026-11-30', 'new', '2.12.0', 'クリスマスツリーを追加しました', 'Christmas tree'],
  ['2026-11-18', 'imp', '2.11.4', 'ギフトの検索を速くしました'],
  ['2026-11-01', 'new', '2.11.0', '秋のテーマを追加しました', 'Autumn looks'],
  ['2026-10-14', 'fix', '2.10.1', 'コメントの絵文字が消える問題を直しました'],
  ['2026-09-06', 'new', '2.10.0', 'Kick に対応しました', 'Kick'],
  ['2026-08-22', 'fix', '2.9.3', '設定を変えた直後に画面を移ると、変更が消える問題を直しました'],
  ['2026-05-01', 'imp', '2.8.0', '起動が速くなりました'],
  ['2026-01-15', 'other', '', '利用規約を改定しました'],
  ['2025-04-01', 'info', '1.0.0', 'サービスを始めました', 'The service begins'],
] as const;

/** What the streamer may ask for next, with the votes of all others. */
const WISHES = [
  { id: 11, title: '視聴者どうしの対戦', note: 'ギフトで陣地を取り合います', votes: 12 },
  { id: 12, title: '配信の自動まとめ', votes: 11 },
  { id: 13, title: 'コメントの翻訳', note: '海外の視聴者のコメントも読めるように', votes: 5 },
];

/** Pages that the program only links to. A browser opens them, without the token. */
export function mountGuide(open: Router): void {
  open.get('/news.json', (_request, response) => {
    const items = NEWS.map(([date, kind, ver, title, english]) => ({
      date,
      kind,
      ...(ver && { ver }),
      title,
      body: kind === 'new' ? 'オーバーレイの一覧から選べます。' : '',
      ...(english && { en: { title: english, body: '' } }),
    }));
    response.set('access-control-allow-origin', '*').json({ items });
  });
  // The program, packed: here there is nothing in it.
  open.get('/download/file', (_request, response) => {
    response.attachment('Plumivo.zip').send(Buffer.from(`PK\x05\x06${'\0'.repeat(18)}`, 'latin1'));
  });
  const pages = ['guide', 'media', 'gifts', 'partner'].flatMap((name) => [
    `/${name}{/*rest}`,
    `/:lang/${name}{/*rest}`,
  ]);
  open.get(
    [...pages, '/terms', '/privacy', '/tokushoho', '/download', '/account/delete', '/iphone'],
    ({ path }, response, next) => {
      if (path.startsWith('/api/')) return next();
      response.type('text').send(`練習サイトのページ：${path}`);
    },
  );
}

/** One vote for each member. It can be moved, and taken back. */
export function mountVotes(app: Express, data: StreamerData): void {
  const standing = () => {
    const { itemId: mine = '' } = data.account('request_vote');
    const items = WISHES.map((wish) => ({ ...wish, votes: wish.votes + (wish.id === mine ? 1 : 0) }));
    return {
      ok: true,
      round: 3,
      total: items.reduce((sum, { votes }) => sum + votes, 0),
      mine,
      signedIn: !isForGuest(),
      items: items.sort((one, other) => other.votes - one.votes),
      making: [{ title: '地図のオーバーレイ', votes: 31 }],
      done: [{ title: 'ガチャ' }],
    };
  };
  app.get('/api/web/request-vote', (_request, response) => {
    response.json(standing());
  });
  app.post('/api/web/request-vote', ({ body: { itemId } }, response) => {
    if (itemId && !WISHES.some(({ id }) => id === itemId)) {
      response.status(409).json({ ...standing(), ok: false, message: '次の投票が始まっています' });
      return;
    }
    data.saveAccount('request_vote', itemId ? { itemId } : {});
    response.json(standing());
  });
}
