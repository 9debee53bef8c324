import type { Express, Router } from 'express';
import { GIFTS, imageOf } from '../src/server/platforms/kick/gifts.ts';
import { siteOf } from './site/answers.ts';
import { isForGuest } from './site/data/asking.ts';

/** Gifts that viewers can send here. The last one is missing in the list that ships with the program. */
export const TIKTOK_GIFTS = [
  { id: 5655, name: 'Rose', coins: 1, picture: '🌹' },
  { id: 5269, name: 'TikTok', coins: 1, picture: '🎵' },
  { id: 5487, name: 'Finger Heart', coins: 5, picture: '🫰' },
  { id: 5658, name: 'Perfume', coins: 20, picture: '🧴' },
  { id: 5879, name: 'Doughnut', coins: 30, picture: '🍩' },
  { id: 5659, name: 'Paper Crane', coins: 99, picture: '🕊️' },
  { id: 5660, name: 'Hand Hearts', coins: 100, picture: '🫶' },
  { id: 5509, name: 'Sunglasses', coins: 199, picture: '🕶️' },
  { id: 7168, name: 'Money Gun', coins: 500, picture: '💸' },
  { id: 5897, name: 'Swan', coins: 699, picture: '🦢' },
  { id: 11046, name: 'Galaxy', coins: 1000, picture: '🌌' },
  { id: 6369, name: 'Lion', coins: 29999, picture: '🦁' },
  { id: 5585, name: 'Confetti', coins: 100, picture: '🎉' },
];

/** A rule's trigger, as the editor stores it. */
export function sentGift(giftName: string) {
  const giftId = TIKTOK_GIFTS.find(({ name }) => name === giftName)?.id;
  return { giftMode: 'specific', giftName, giftId };
}

/** Empty for one that isn't in the catalogue. */
export function giftPicture(giftName: string): string {
  const gift = TIKTOK_GIFTS.find(({ name }) => name === giftName);
  return gift ? picturePath(gift.picture) : '';
}

export const YOUTUBE_GIFTS = [
  { name: 'Heart', jewels: 1, picture: '💖' },
  { name: 'Cake', jewels: 100, picture: '🎂' },
  { name: 'Rocket', jewels: 1000, picture: '🚀' },
];

/** Gifts' pictures. A browser asks for them without the token. */
export function mountGiftPictures(app: Router): void {
  app.get('/gift-pictures/:file', ({ params: { file } }, response) => {
    response.set('access-control-allow-origin', '*').type('svg').send(drawEmoji(file));
  });
}

/** A file that is called by its emoji. */
export function drawEmoji(file: string): string {
  const emoji = (file.split('.')[0] ?? '').replace(/[<&]/g, '');
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100"><text x="50" y="78" font-size="78" font-family="emoji" text-anchor="middle">${emoji}</text></svg>`;
}

/** The lists of all gifts. What a program reports is on them from then on, for everybody. */
export function mountGiftCatalogues(app: Express): void {
  // A program that knows an earlier run's list must get this one: its pictures have another address.
  let version = Date.now();
  const tiktok = new Map(
    TIKTOK_GIFTS.map(({ id, name, coins, picture }) => [String(id), { name, coins, image_url: picturePath(picture) }]),
  );
  const youtube = new Map<string, object>(
    YOUTUBE_GIFTS.map(({ name, jewels, picture }) => [name, { name, jewels, local: picturePath(picture) }]),
  );

  app.get('/api/catalog', (request, response) => {
    if (Number(request.query.version) === version) {
      response.json({ upToDate: true, version });
      return;
    }
    const ofEach = <Value>(value: (gift: { name: string; coins: number; image_url: string }) => Value) =>
      Object.fromEntries(Array.from(tiktok, ([id, gift]) => [id, value(gift)]));
    response.json({
      version,
      gifts: ofEach(({ coins, image_url }) => ({
        coins,
        image_url: image_url && new URL(image_url, siteOf(request)),
      })),
      names: ofEach(({ name }) => ({ US: name })),
      observations: ofEach(() => ({ JP: 1, US: 1 })),
    });
  });
  app.post('/api/catalog/contribute', ({ body }, response) => {
    const { id, name, coins, img } = body.gift;
    const added = !tiktok.has(String(id));
    if (added) {
      tiktok.set(String(id), { name, coins, image_url: img });
      version++;
    }
    response.json({ ok: true, added });
  });

  app.get('/api/gifts', ({ query: { platform = 'tiktok' } }, response) => {
    const lists: Partial<Record<string, object[]>> = {
      tiktok: Array.from(tiktok, ([id, { name, coins, image_url: img }]) => {
        return { id: Number(id), name, coins, img, regions: ['JP', 'US'], giftIds: [Number(id)] };
      }),
      youtube: YOUTUBE_GIFTS.map(({ name, jewels, picture }) => {
        return { id: null, key: name, name, coins: jewels, img: picturePath(picture), unknownPrice: false };
      }),
      kick: GIFTS.map(({ id, name, coins }) => ({ id: null, name, coins, img: imageOf(id, name) })),
    };
    // Twitch has only bits, which are chosen by amount.
    response.json({ platform, gifts: lists[String(platform)] ?? [] });
  });

  app.get('/api/gifts/mine', (request, response) => {
    const img = new URL(picturePath('💐'), siteOf(request));
    if (isForGuest()) return void response.json({ gifts: [] });
    response.json({ gifts: [{ id: 900_001, name: 'わたしの花束', coins: 30, img }] });
  });
  app.get('/api/gifts/lookup', (request, response) => {
    const { region = 'JP' } = request.query;
    if (!/^[A-Z]{2}$/.test(String(region))) return void response.status(400).json({ error: 'unknown region' });
    const ended = { name: 'Old Balloon', coins: 100, image_url: picturePath('🎈') };
    // Viewers send it with another id by now.
    const former = { name: 'Rose', coins: 1, image_url: picturePath('🌹') };
    const known = new Map([...tiktok, ['5327', ended], ['5326', former]]);
    const gifts = String(request.query.ids)
      .split(',')
      .flatMap((id) => {
        const { image_url: picture, ...gift } = known.get(id) ?? {};
        return picture ? { id: Number(id), ...gift, img: new URL(picture, siteOf(request)) } : [];
      });
    response.json({ gifts });
  });

  app.get('/api/youtube/catalog', (_request, response) => {
    response.json({ gifts: [...youtube.values()] });
  });
  app.post('/api/youtube/catalog/contribute', ({ body }, response) => {
    const { name, image } = body.gift;
    const added = !youtube.has(name);
    if (added) youtube.set(name, { name, image });
    response.json({ ok: true, added });
  });
}

/** With the mark by which the program knows a TikTok picture. */
export function picturePath(picture: string): string {
  return `/gift-pictures/${encodeURIComponent(picture)}.svg~tplv-obj.svg`;
}
