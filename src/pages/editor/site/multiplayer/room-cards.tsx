import type { MultiGame } from '../../../../rules/editor/games.ts';
import { multiGameById } from '../../boot.ts';
import { GameCover } from '../../devices/pc-games/index.ts';
import { setNeeds } from '../../rules/rule-list/index.ts';
import { openGameSettings } from '../../sets/browser-games/index.ts';
import { findWebGame } from '../../sets/games/index.ts';
import { registerPanel } from '../../sets/my-sets/index.ts';
import { Button } from '../../ui/index.ts';
import { openGameWindow } from './game-windows.ts';

/** For the page that shows rules with something beside them. The phone's has no room for that. */
export function startRoomCards(): void {
  registerPanel({ place: 'side', name: 'マルチプレイ', view: RoomCards }, 'ブラウザのゲーム');
}

/** The games for several players that the set's rules drive. */
function RoomCards() {
  const games = setNeeds.value.multiGames.flatMap((id) => multiGameById(id) ?? []);
  if (games.length === 0) return null;
  return (
    <div class="pc-games">
      {games.map((game) => (
        <RoomCard key={game.id} game={game} />
      ))}
    </div>
  );
}

function RoomCard({ game: { id, name, cover } }: { game: MultiGame }) {
  return (
    <section class="panel pc-game">
      <GameCover name={name} picture={cover} labels={['マルチプレイ']} />
      <p class="field-note">
        {`このセットの行で「${name}」を選ぶと、ゲームで起きます。「部屋を作る」でゲームの窓が開き、そこで部屋を作ります。`}
      </p>
      <Button kind="main" icon="play" onPress={() => openGameWindow(id)}>
        部屋を作る
      </Button>
      {findWebGame(id) && (
        <div class="panel-buttons">
          <Button
            dense
            kind="quiet"
            icon="gear"
            title="ゲーム画面のギフト一覧の見せ方"
            onPress={() => openGameSettings(id)}
          >
            見せ方
          </Button>
        </div>
      )}
    </section>
  );
}
