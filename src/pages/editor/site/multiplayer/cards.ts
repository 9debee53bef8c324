import type { MultiGame } from '../../../../rules/editor/games.ts';
import type { GameCard } from '../../sets/games/index.ts';
import { openGameWindow } from './game-windows.ts';

/** The game in the list of all games. One that has no sets is only played. */
export function multiCard({ id, name, desc = '', cover, sets = false }: MultiGame): GameCard {
  return {
    key: `multi:${id}`,
    kind: 'web',
    where: 'web',
    name,
    game: name,
    gameIcon: cover ?? null,
    desc,
    about: desc,
    catchText: '',
    cover: cover ?? null,
    icon: null,
    needs: ['配信者の Plumivo アカウント', '遊ぶ人はブラウザだけ'],
    preview: false,
    tpls: sets ? [{ id: `web:${id}`, name, webGame: id }] : [],
    ...(!sets && {
      open: {
        label: '部屋を作る',
        note: '押すとゲームの窓が開きます。セットは作りません。',
        onPress: () => openGameWindow(id),
      },
    }),
  };
}
