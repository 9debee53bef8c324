import { boot } from '../../boot.ts';

/** A game of the member site that runs in a browser, and that viewers play by gifting. */
export interface WebGame {
  id: string;
  name: string;
  desc: string;
  catchText: string;
  about: string;
  /** A picture at the member site. */
  thumb: string;
  /** Its folder there. */
  path: string;
  /** The day on which it came. */
  added: string;
  /** Nobody plays it on a phone: the tab for phones leaves it out. */
  isForScreens?: true;
}

/** The game whose number the streamer counts down. It has screens of its own in place of a gift list. */
export const COUNTER_GAME = 'counter';

/** In the order in which they are recommended. */
const GAMES: readonly WebGame[] = [
  {
    id: 'quillhop',
    name: 'Quillhop',
    desc: 'クマが森を走るゲーム。ギフトで速くなったり、じゃまが飛んできたりします',
    catchText: 'ギフトでクマが走る、守られる、ころぶ',
    about:
      'クマが森の中を走り続けます。視聴者のギフトで、速くなったり、バリアがついたり、じゃまな物が飛んできたりします。スマホで開いて、その画面を配信に映すだけで遊べます。',
    thumb: '/mobile-thumbs/quillhop-run.jpg',
    path: '/quillhop/',
    added: '2026-08-12',
  },
  {
    id: 'corvimesh',
    name: 'Corvimesh',
    desc: 'ギフトの山を掘って、かくれたお宝を探すゲーム',
    catchText: 'ギフトの山から、お宝を掘り出す',
    about:
      'ギフトの山を掘って、どこかにかくれているお宝を探します。視聴者のギフトは、掘るのを手伝ってくれたり、山をかき混ぜたりします。',
    thumb: '/corvimesh/thumb.png',
    path: '/corvimesh/',
    added: '2026-10-14',
  },
  {
    id: 'zibblet',
    name: 'Zibblet',
    desc: 'スマホで動かすヘビを、視聴者が助けたり、壁や毒でじゃましたりするゲーム',
    catchText: '',
    about: '',
    thumb: '/zibblet/thumb.png',
    path: '/zibblet/',
    added: '2026-12-10',
  },
  {
    id: COUNTER_GAME,
    name: 'Drummick',
    desc: '大きな数字を0まで減らすゲーム。いいね・フォロー・ギフトで数字が増えます',
    catchText: '0になるまで終われない、大きな数字',
    about:
      'モニターや配信に大きな数字を出して、配信者がタップやキーで0まで減らします。視聴者は、いいね・フォロー・ギフトで数字を増やします（減らすこともできます）。送った人の名前とアイコンが大きく出ます。TikTok・YouTube・Twitch・Kick のどれでも使えます。',
    thumb: '/counter/thumb.webp',
    path: '/counter/',
    added: '2026-10-29',
    isForScreens: true,
  },
];

/** Those that the account may use. */
export function webGames(): readonly WebGame[] {
  return boot.STUDIO_MOBILE_TAB ? GAMES.filter(({ id }) => boot.STUDIO_WEB_GAMES.includes(id)) : [];
}

export function findWebGame(id: unknown): WebGame | undefined {
  return webGames().find((game) => game.id === id);
}

/** A picture that a game names, perhaps by its place in the game's own folder. Null for an emoji, which is none. */
export function gamePicture(address: string, path: string): string | null {
  if (!/[./]/.test(address)) return null;
  return /^(\/|https?:)/.test(address) ? address : path + address;
}
