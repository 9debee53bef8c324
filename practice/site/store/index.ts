/*
 * Plays a store where the streamer gets works and sells some, with the account's store entry as
 * the state behind it. Handlers read it through memberOf and write it through change, and allWorks
 * joins the fixed works with the streamer's own that are on sale. A work that is handed in goes
 * from start through its pieces to finish, then waits until the streamer's list has been asked
 * for, and publish puts it on sale or into the work that it renews. Upload counts and the ids
 * already listed live in memory, apart from the account.
 */
import type { Express, Request, Response, Router } from 'express';
import type {
  Creator,
  CreatorProfile,
  LinkSite,
  SellerWork,
  StoreList,
  StoreWork,
  Subscription,
} from '../../../src/rules/editor/store-records.ts';
import { asList } from '../../../src/rules/values.ts';
import { chosenLanguage } from '../../../src/server/editor/page-language.ts';
import { makeZip } from '../../minecraft/zip.ts';
import type { Site } from '../../site.ts';
import { notFound, siteOf } from '../answers.ts';
import { isForGuest } from '../data/asking.ts';
import type { StreamerData } from '../data/streamer-data.ts';
import { sendCover } from '../media/covers.ts';
import { coverOf, GONE, KIND_LABELS, ME, OWNED, SELLER, SHOPS, STATUS_LABELS, TERMS, WORKS } from './works.ts';

const MONTH_MS = 30 * 86_400_000;
/** Small, so that a file of a few MB goes in pieces too. */
const CHUNK = 1024 * 1024;
/**
 * In bytes: 2 MB for a picture, 500 MB for the video and 300 MB for the zip. The page gets all
 * three with the streamer's list, and thumb also bounds each picture that comes in, the photos
 * included.
 */
const LIMITS = { thumb: 2 * 1024 * 1024, video: 500 * 1024 * 1024, zip: 300 * 1024 * 1024 };
const MOST_WAITING = 3;
const NEW_CREATOR: Creator = { state: 'none', abroad: true, termsHtml: TERMS, payout: { state: 'none' } };

interface Member {
  /** With what is paid for them each month, if anything is. */
  owned: Readonly<Record<number, Subscription | null>>;
  creator: Creator;
  shop: CreatorProfile | null;
  works: readonly SellerWork[];
}

/**
 * Saved fields are spread last, so they win over the defaults, and an account without a store
 * entry reads as a member with nothing. Each call builds a new object: what a handler read before
 * a change stays as it was.
 */
const memberOf = (data: StreamerData): Member =>
  ({ owned: {}, creator: NEW_CREATOR, shop: null, works: [], ...data.account('store') }) as Member;

/**
 * Replaces whole fields and doesn't look inside them. To alter one entry of owned or one work,
 * pass the full object or list, built from what the account holds now.
 */
function change(data: StreamerData, fields: Partial<Member>): void {
  data.saveAccount('store', { ...memberOf(data), ...fields });
}

/** A streamer who has bought some works, and sells some. */
export function sellingStreamer(data: StreamerData): void {
  // Spread first, so that the other features stay as they are.
  data.features = { ...data.features, partner: true };
  change(data, { owned: OWNED, ...SELLER });
}

/** What browsers open without the token: paying, a work on stream, and what the store explains. */
function mountStorePages(open: Router, data: StreamerData): void {
  const pages = [
    { path: '/store/pay/:id', title: 'お支払い', button: '支払い済みにする' },
    { path: '/partner/connect/start', title: '受け取り口座の登録', button: '登録済みにする' },
  ];
  // The form names no action, so the browser posts it to the address that it is on. The two POST
  // handlers below take it from there, and each path here needs its own.
  for (const { path, title, button } of pages) {
    open.get(path, (_request, response) => {
      response.send(page(title, `<form method="post"><button>${button}</button></form>`));
    });
  }
  open.post('/store/pay/:id', ({ params: { id } }, response) => {
    // The path gives text and ids are numbers, so both are compared as text.
    const work = allWorks(data).find((one) => String(one.id) === id);
    if (!work) return notFound(response);
    // A monthly work gets a running subscription, where cancelAt 0 means that no end is set. A
    // work paid once is stored as null, which still means owned: allWorks takes a missing entry
    // alone for not owned.
    const sub = work.plan === 'month' ? { paused: false, cancelAt: 0 } : null;
    change(data, { owned: { ...memberOf(data).owned, [work.id]: sub } });
    response.send(page('お支払い', '<p>支払い済みです。</p>'));
  });
  open.post('/partner/connect/start', (_request, response) => {
    const { creator } = memberOf(data);
    // Replaces the payout as a whole, while the creator's state, payee and balance carry over.
    change(data, { creator: { ...creator, payout: { state: 'active', label: '登録済み' } } });
    response.send(page('受け取り口座の登録', '<p>登録済みです。</p>'));
  });

  open.get('/store/show/:id', ({ params: { id } }, response) => {
    const work = allWorks(data).find((one) => String(one.id) === id);
    if (!work) return notFound(response);
    // A link like this one would take the place of whatever is around the page.
    const link = '<p><a href="/store-kit/" target="_top">作った人のページへ</a></p>';
    response.send(page(work.title, link));
  });
  // Serves as the download address that the use handler gives for works of kind exe. The zip is
  // the same for each id.
  open.get('/store/game/:id.zip', (_request, response) => {
    response.type('application/zip').send(makeZip({ '説明.txt': Buffer.from('練習用のゲームです。') }));
  });
  for (const path of ['/store-kit/', '/store-game-kit/']) {
    open.get(path, (_request, response) => {
      response.send(page('作り方', '<p>作品の作り方がここに書いてあります。</p>'));
    });
  }
}

/** The creators' store: what there is, what the streamer has got, and what the streamer sells. */
export function mountStore({ open, app, data }: Site): void {
  mountStorePages(open, data);

  // A function rather than a value, so that each request sees what earlier ones have saved.
  const member = () => memberOf(data);

  app.get('/api/web/store/list', (_request, response) => {
    const { shop } = member();
    // The streamer's shop goes in under ME, the number that allWorks puts on the streamer's works,
    // so the page can match the two. Without a shop, spreading null adds nothing.
    const list: StoreList = {
      signedIn: !isForGuest(),
      works: allWorks(data),
      gone: GONE,
      shops: { ...SHOPS, ...(shop && { [ME]: shop }) },
    };
    response.json(list);
  });

  // Looks among the works that buyers see, so one of the streamer's own is found while its status
  // is ok. For an unknown id it answers by itself, and the callback doesn't run.
  const ofWork = (request: Request, response: Response, answer: (work: StoreWork) => unknown) => {
    const work = allWorks(data).find(({ id }) => String(id) === request.params.id);
    if (work) answer(work);
    else notFound(response);
  };
  const own = (id: number, sub: Subscription | null) => change(data, { owned: { ...member().owned, [id]: sub } });

  app.post('/api/web/store/acquire/:id', (request, response) =>
    ofWork(request, response, ({ id, price, uses }) => {
      // A paid work isn't owned after this step: the answer points to the payment page, and the
      // POST there writes the entry. A free one is owned at once.
      if (price > 0) return response.json({ pay: `${siteOf(request)}/store/pay/${id}` });
      own(id, null);
      response.json({ work: { id, uses: uses + 1 } });
    }),
  );
  app.get('/api/web/store/use/:id', (request, response) =>
    ofWork(request, response, ({ id, kind }) => {
      const site = siteOf(request);
      // An exe work is fetched as a zip, while the other kinds open as a page, with a second
      // address for the preview.
      if (kind === 'exe') return response.json({ download: `${site}/store/game/${id}.zip` });
      response.json({ url: `${site}/store/show/${id}?key=practice`, preview: `${site}/store/show/${id}?preview=1` });
    }),
  );
  app.post('/api/web/store/cancel/:id', (request, response) =>
    ofWork(request, response, ({ id }) => {
      // Cancelling sets an end 30 days from now and keeps the entry, so the work still counts as
      // owned and resume can put cancelAt back to 0.
      const cancelAt = Date.now() + MONTH_MS;
      own(id, { paused: false, cancelAt });
      response.json({ cancelAt });
    }),
  );
  app.post('/api/web/store/resume/:id', (request, response) =>
    ofWork(request, response, ({ id }) => {
      own(id, { paused: false, cancelAt: 0 });
      response.json({ cancelAt: 0 });
    }),
  );

  mountPartners(app, data);
  mountSelling(app, data);
  mountUpload(app, data);
}

/** Whom the site has let into its partner programme. The rest begins when they agree to the terms of the store. */
function mountPartners(app: Express, data: StreamerData): void {
  app.get('/api/web/partner', (_request, response) => {
    if (isPartner(data)) response.json({ since: '2025-10-01' });
    else notFound(response);
  });
}

/**
 * A missing partner feature counts as no, and a guest is no partner whatever the features say.
 */
export const isPartner = ({ features }: StreamerData) => !isForGuest() && features.partner === true;

/** The language of the page that asks: the chosen one, or the browser's. */
function isJapanese(request: Request): boolean {
  // A chosen language goes before the browser's. Express gives the better match of the two, or
  // false if the browser accepts neither, and false counts as not Japanese.
  return (chosenLanguage(request) ?? request.acceptsLanguages('ja', 'en')) === 'ja';
}

function mountSelling(app: Express, data: StreamerData): void {
  const member = () => memberOf(data);
  /** Looked at since it was handed in: by the next time it has passed. */
  const seen = new Set<number>();

  app.get('/api/web/store/mine', (request, response) => {
    const { creator, shop, works } = member();
    const labels = STATUS_LABELS[isJapanese(request) ? 'ja' : 'en'];
    // Stored works carry an empty statusLabel, because the label depends on the language of the
    // page that asks. It is filled in for this answer and isn't saved.
    const labelled = works.map((work) => ({ ...work, statusLabel: labels[work.status] }));
    // Returning here leaves seen alone, so a guest's request brings no work closer to passing.
    if (isForGuest()) return void response.json({ signedIn: false, works: [] });
    const canSell = creator.state === 'approved';
    response.json({ signedIn: true, me: ME, canSell, shop, works: labelled, creator, limits: LIMITS });
    // The answer has gone out with the old status, so a work that passes now shows as such at the
    // next request. Take 1001, first listed while waiting: the first request puts it in seen, the
    // second publishes it, the third shows the result. Ids below FIRST_NEW, such as 102, stay
    // waiting.
    const passed = works.filter(({ id, status }) => status === 'waiting' && id >= FIRST_NEW && seen.has(id));
    // Has to come after passed is picked, or a work would pass the first time it is listed.
    for (const { id } of works) seen.add(id);
    // publish reads the account anew each time, so several works that pass in one request build on
    // each other's changes.
    for (const work of passed) publish(data, work);
  });

  app.post('/api/web/store/agree', ({ body: { residence, paypalEmail } }, response) => {
    // A missing address is tested as the text "undefined", which has no @, so it is refused too.
    if (residence === 'abroad' && !/@/.test(paypalEmail)) {
      response.status(400).json({ error: 'PayPal のメールアドレスを入れてください' });
      return;
    }
    // Agreeing approves the creator at once, and canSell in the streamer's list follows from this
    // state.
    const creator: Creator = { ...member().creator, state: 'approved', residence, paypalEmail };
    change(data, { creator });
    response.json({ creator });
  });
  app.post('/api/web/store/payee', ({ body: { residence, paypalEmail } }, response) => {
    const creator: Creator = { ...member().creator, residence, paypalEmail };
    change(data, { creator });
    response.json({ creator });
  });
  app.post('/api/web/store/payout', (_request, response) => {
    const { creator } = member();
    const { balance } = creator;
    // A creator with no balance at all is refused in the same way as one who can't request it now.
    if (!balance?.canRequest) {
      response.status(409).json({ error: '振り込める額がありません' });
      return;
    }
    // With the first balance, ready goes from 12,600 to 0 and sending becomes 11,064, the sum in
    // get. As canRequest turns false, a second request gets the 409.
    const paid: Creator = { ...creator, balance: { ...balance, ready: 0, sending: balance.get, canRequest: false } };
    change(data, { creator: paid });
    response.json({ creator: paid, sent: balance.get, later: true });
  });

  app.put('/api/web/store/shop/profile', ({ body: { name, bio, links, invoiceNo } }, response) => {
    if (!name?.trim()) {
      response.status(400).json({ error: '作る人の名前を入れてください' });
      return;
    }
    // The old shop is spread first so that its logo outlives a change of the profile. Links are
    // keyed by site: of two links to the same site, the later one stays.
    const shop: CreatorProfile = {
      ...member().shop,
      name: name.trim(),
      bio,
      invoiceNo,
      links: Object.fromEntries(asList(links).map((link) => [siteOfLink(String(link)), link])),
    };
    change(data, { shop });
    response.json({ shop });
  });
  app.put('/api/web/store/shop/logo', async (request, response) => {
    // The picture is read to its end but not kept. The logo becomes the cover address made from
    // the shop's name.
    await countBytes(request);
    const { shop } = member();
    if (shop) change(data, { shop: { ...shop, logo: coverOf(shop.name) } });
    response.json({ ok: true });
  });

  // Merges fields into the work with the id from the path, or takes the work out when fields is
  // null: flatMap drops an empty array. The other works keep their places.
  const changeWork = (request: Request, response: Response, fields: Partial<SellerWork> | null) => {
    const { works } = member();
    const isIt = ({ id }: SellerWork) => String(id) === request.params.id;
    if (!works.some(isIt)) return notFound(response);
    const changed = works.flatMap((work) => (isIt(work) ? (fields ? { ...work, ...fields } : []) : work));
    change(data, { works: changed });
    response.json({ ok: true });
  };
  app.put('/api/web/store/works/:id/price', (request, response) => {
    const { price } = request.body;
    // 100 and 110 pass, while 90 and 105 are refused.
    if (price >= 100 && price % 10 === 0) changeWork(request, response, { price });
    else response.status(400).json({ error: '値段は100円から10円きざみです' });
  });
  app.post('/api/web/store/works/:id/off', (request, response) => changeWork(request, response, { status: 'off' }));
  app.post('/api/web/store/works/:id/on', (request, response) => changeWork(request, response, { status: 'ok' }));
  app.post('/api/web/store/works/:id/remove', (request, response) => changeWork(request, response, null));

  app.get('/api/web/store/thumb/:id', ({ params: { id } }, response) => sendCover(response, id, 480, 270));
  app.get('/api/web/store/logo/:member', ({ params }, response) => sendCover(response, params.member, 200, 200));
}

/** Works that were handed in here, and aren't part of the first ones. */
const FIRST_NEW = 1000;

/**
 * sizes holds what the page announced at the start, and received what has come since; finish wants
 * the two to match. photos counts the cover and the photos together.
 */
interface Upload {
  sizes: Record<'zip' | 'video', number>;
  received: Record<'zip' | 'video', number>;
  photos: number;
}

/** Counts the bytes that come, and keeps none. */
function mountUpload(app: Express, data: StreamerData): void {
  // Keyed by the id as text, as paths give it. The work itself sits in the account as uploading,
  // so a restart loses the counts kept here.
  const uploads = new Map<string, Upload>();
  const member = () => memberOf(data);

  app.post('/api/web/store/upload/start', ({ body }, response) => {
    const { title, description, kind, price, plan, platforms, size, videoSize, replaces, redo } = body;
    const refuse = (error: string) => response.status(400).json({ error });
    const { works } = member();
    if (!title?.trim()) return refuse('作品の名前を入れてください');
    if (!body.agreeRights || !body.agreeTerms) return refuse('2つの印を付けてください');
    // Works from the first set don't count: 106 is uploading too, but takes none of the three
    // places.
    if (works.filter(({ id, status }) => id >= FIRST_NEW && status === 'uploading').length >= MOST_WAITING) {
      return refuse('審査待ちの作品が3つあります');
    }
    // One above the highest id, and at least 1001. Beside works 101 to 107 the first new one gets
    // 1001 and the next 1002, so id >= FIRST_NEW tells new works from the first ones.
    const id = Math.max(FIRST_NEW, ...works.map((work) => work.id)) + 1;
    // replaces names the work that this is a new version of. When a work is redone and the page
    // doesn't name one, it is taken from the work being redone, so the new try still renews the
    // same work.
    const work: SellerWork = {
      ...{ id, title, description, kind, price, plan, platforms, status: 'uploading', statusLabel: '' },
      thumb: `/api/web/store/thumb/${id}`,
      replaces: replaces ?? works.find((one) => one.id === redo)?.replaces ?? null,
    };
    // The new work goes to the front, and the one that it redoes leaves in the same write.
    change(data, { works: [work, ...works.filter((one) => one.id !== redo)] });
    uploads.set(String(id), { sizes: { zip: size, video: videoSize }, received: { zip: 0, video: 0 }, photos: 0 });
    response.json({ id, chunk: CHUNK });
  });

  // Has already answered when it returns undefined, so the caller must return without sending
  // anything.
  const ofUpload = (request: Request, response: Response): Upload | undefined => {
    const upload = uploads.get(String(request.params.id));
    if (!upload) notFound(response);
    return upload;
  };
  for (const path of ['thumb', 'photo/:n']) {
    app.put(`/api/web/store/upload/:id/${path}`, async (request, response) => {
      const upload = ofUpload(request, response);
      if (!upload) return;
      // Judged by the bytes that came, not by a header. Exactly 2 MB is still accepted, and a
      // refused picture doesn't raise the count.
      if ((await countBytes(request)) > LIMITS.thumb) return response.status(413).json({ error: '写真が大きすぎます' });
      upload.photos++;
      response.json({ ok: true });
    });
  }
  for (const file of ['zip', 'video'] as const) {
    app.put(`/api/web/store/upload/:id/${file}`, async (request, response) => {
      const upload = ofUpload(request, response);
      if (!upload) return;
      // The same object as in the map, so what is added below is there for the next piece. A piece
      // must begin where the last one ended: after 1,048,576 bytes, from=0 gets a 409 with that
      // number, and the page can go on from it.
      const { received } = upload;
      // Without waiting for the rest of the piece.
      if (Number(request.query.from) !== received[file]) return response.status(409).json({ received: received[file] });
      received[file] += await countBytes(request);
      response.json({ received: received[file] });
    });
  }

  // Ends an upload: later pieces for this id get not found. Fields are merged into the work, and
  // null takes it out. The id must be text, because the comparison with String(work.id) is strict.
  const settle = (id: unknown, fields: Partial<SellerWork> | null) => {
    uploads.delete(String(id));
    const works = member().works.flatMap((work) =>
      String(work.id) === id ? (fields ? { ...work, ...fields } : []) : work,
    );
    change(data, { works });
  };
  app.post('/api/web/store/upload/:id/finish', (request, response) => {
    const upload = ofUpload(request, response);
    if (!upload) return;
    const { sizes, received, photos } = upload;
    // Takes at least one picture and both files at their announced sizes; a video announced as 0
    // needs no piece. The upload stays in the map after a refusal, so the page can send the rest
    // and finish again.
    if (photos === 0 || received.zip !== sizes.zip || received.video !== sizes.video) {
      response.status(409).json({ error: 'ファイルがそろっていません' });
      return;
    }
    const { id } = request.params;
    // There is nothing here that could look into a work.
    const ng = member().works.some((work) => String(work.id) === id && /検査で止まる/.test(work.title))
      ? ['index.html がありません']
      : [];
    // One reason in ng is enough to stop a work. Here the title decides: with 検査で止まる in it, the
    // work ends as ng, and otherwise it waits.
    const status = ng.length > 0 ? 'ng' : 'waiting';
    settle(id, { status, ng });
    response.json({ status, ng });
  });
  app.post('/api/web/store/upload/:id/cancel', (request, response) => {
    if (!ofUpload(request, response)) return;
    settle(request.params.id, null);
    response.json({ ok: true });
  });
}

/**
 * The streamer's works join the fixed ones while their status is ok, in the same shape. The id is
 * added to the date as milliseconds, so a higher id is published later, and each of them later
 * than the fixed works of November.
 */
function allWorks(data: StreamerData): StoreWork[] {
  const { owned, works, shop } = memberOf(data);
  const own = works
    .filter(({ status }) => status === 'ok')
    .map(
      ({ id, title, description = '', kind, price, plan, platforms, owners = 0 }): StoreWork => ({
        ...{ id, title, description, kind, price, plan, platforms, uses: owners, shop: ME, owned: false },
        kindLabel: KIND_LABELS[kind],
        by: shop?.name ?? null,
        logo: shop?.logo ?? null,
        thumb: coverOf(title),
        runs: kind === 'exe' ? 'pc' : 'web',
        isNew: id >= FIRST_NEW,
        publishedAt: Date.parse('2025-12-01') + id,
      }),
    );
  return [...WORKS, ...own].map((work) => {
    // No entry means not owned, null means owned without a subscription, and an object is a
    // subscription. For null, !sub?.paused is true. With the first entries, 4 and 9 are owned,
    // while 5 is paused and so isn't, though it still carries its sub.
    const sub = owned[work.id];
    return sub === undefined ? work : { ...work, owned: !sub?.paused, sub };
  });
}

/** A version that has passed takes the place of the work that it is of. */
function publish(data: StreamerData, { id, replaces, ...work }: SellerWork): void {
  const { works } = memberOf(data);
  // Say 1001 replaces 101. The result keeps the id, status, owners and sales of 101 and takes the
  // title, price and the rest from 1001, so buyers keep what they own, and a paused work stays
  // paused. With no former work, 1001 keeps its id and goes on sale as ok.
  const former = works.find((one) => one.id === replaces);
  const passed: SellerWork = former
    ? { ...former, ...work, id: former.id, status: former.status }
    : { ...work, id, status: 'ok', replaces: null };
  // The result takes the place of the entry with its id, and the handed-in entry drops out if its
  // id differs.
  change(data, {
    works: works.flatMap((one) => (one.id === passed.id ? passed : one.id === id ? [] : one)),
  });
}

/**
 * Lets go of each piece once it is counted, so a large file doesn't fill the memory. If the
 * connection breaks, the loop throws, and the caller's count stays as it was.
 */
async function countBytes(request: Request): Promise<number> {
  let size = 0;
  for await (const piece of request) size += piece.length;
  return size;
}

function siteOfLink(link: string): LinkSite {
  const sites: LinkSite[] = ['tiktok', 'youtube', 'twitch', 'kick'];
  // The first name found anywhere in the link decides, in the order of the list. A link with none
  // of them counts as x.
  return sites.find((site) => link.includes(site)) ?? 'x';
}

function page(title: string, content: string): string {
  // The title is text, so it loses the characters that could start markup. The content goes in as
  // it is and must be finished HTML.
  const plain = title.replace(/[<&]/g, '');
  return `<!doctype html>
<html lang="ja">
<meta charset="utf-8">
<title>${plain}（練習用）</title>
<body style="font: 28px system-ui; text-align: center; padding-top: 20vh; color: #e9e6df">
<h1>${plain}</h1>
<p>練習用のメンバーサイトです。</p>
${content}
</body>
</html>`;
}
