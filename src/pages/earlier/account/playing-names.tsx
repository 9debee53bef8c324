import { playerState } from '../../editor/account/player-check.tsx';
import { Button } from '../../editor/ui/index.ts';

/** Who is in the game, when the streamer's own name isn't. A press takes the name. */
export function PlayingNames({ onPick }: { onPick(name: string): unknown }) {
  const { code, online = [] } = playerState.value;
  if (code !== 'C') return null;
  return (
    <div class="playing-names">
      <span>ログイン中:</span>
      {online.map((name) => (
        <Button key={name} dense title="クリックでこの名前を採用" onPress={() => onPick(name)}>
          {name}
        </Button>
      ))}
    </div>
  );
}
