/*
 * Makes the cards that offer sets for games of Roblox. A table holds what differs, under the value
 * that names the game to the server, and robloxCards adds what the cards share. The gifts of a
 * game are requested only when its card's readGifts is called.
 */
import { asList, asRecord } from '../../../../rules/values.ts';
import { openRobloxGame } from '../../devices/roblox/index.ts';
import { ask } from '../../saving/request.ts';
import { firstRules, type GameCard } from '../../sets/games/index.ts';

export const EGG_GAME = 'fendaro';

type Told = Pick<GameCard, 'key' | 'name' | 'icon' | 'desc' | 'about' | 'open'>;

const CARDS: Readonly<Record<string, Told>> = {
  '': {
    key: 'roblox',
    name: 'Roblox Sandpour',
    icon: '/roblox/icons/nuke.png',
    desc: 'ギフトでブロックが埋まる・崩れる・核爆弾が落ちる Roblox のSandpourゲーム',
    about:
      'Roblox のSandpourゲームと Plumivo をつなぎます。最初の1回だけ、ゲームの画面に6桁の番号を入れてつなぎます（右の欄の「Robloxとつなぐ」）。',
  },
  [EGG_GAME]: {
    key: 'roblox-egg',
    name: 'Roblox Fendaro',
    icon: '/roblox/icons/egg-mega.png',
    desc: 'ギフトで卵が増える・消える・ギミックが起きる Roblox のFendaro',
    about:
      'Roblox のFendaroと Plumivo をつなぎます。最初の1回だけ、ゲームの画面に6桁の番号を入れてつなぎます（右の欄の「Robloxとつなぐ」）。',
    open: { label: '開く', onPress: () => openRobloxGame(EGG_GAME) },
  },
};

/** The games of Roblox in the list of all games. */
export function robloxCards(): GameCard[] {
  // The key of the table goes two ways: into the template as robloxGame, and into the request for
  // the gifts.
  return Object.entries(CARDS).map(([game, told]) => ({
    ...told,
    // Their sets bear the game's name.
    kind: 'mod',
    where: 'roblox',
    game: 'Roblox',
    gameIcon: told.icon,
    catchText: 'TikTok のギフトで、Roblox のゲームが動く',
    cover: null,
    needs: ['Roblox のアカウント', 'つなぐのは最初の1回だけ（6桁の番号）'],
    preview: false,
    tpls: [{ id: told.key, name: told.name, robloxGame: game }],
    readGifts: () => readGifts(game),
  }));
}

/** Of the set that the site would make. */
async function readGifts(game: string) {
  // A falsy game leaves the query out, while EGG_GAME asks for ?game=fendaro.
  const { data } = await ask('GET', `/api/web/roblox/default-set${game && `?game=${game}`}`);
  const def = asList(data.rows).map((row) => ({ ...asRecord(row), label: asRecord(row).name }));
  // The rows are passed as the default of a made-up rules setting, each with its name as label
  // too.
  return firstRules({ settings: [{ type: 'rules', def }] }, '');
}
