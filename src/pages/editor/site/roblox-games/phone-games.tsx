import { RBX, unlinkRoblox } from '../../devices/roblox/index.ts';
import { failureText } from '../../saving/request.ts';
import { GameOffer, gameByKey, notePlayed, type OnMade } from '../../sets/games/index.ts';
import { loadSets, turnToSet } from '../../sets/my-sets/index.ts';
import { Button, Panel, pcToast } from '../../ui/index.ts';

/** Behind the games of the browser in the tab for phones. */
export function RobloxOnPhone() {
  const card = gameByKey('roblox-egg');
  return (
    <>
      {card && (
        <GameOffer
          card={{ ...card, name: 'Fendaro', desc: 'ギフトで卵が増える・消える・ギミックが起きる Roblox のゲーム。' }}
          badge="Roblox"
          onMade={useAtOnce}
          isShort
        />
      )}
      <RobloxLink />
    </>
  );
}

/** The game follows the set in use. Nothing of it is set up on a phone, so it doesn't open. */
const useAtOnce: OnMade = async ({ id, name }) => {
  const answer = await turnToSet(id);
  if (answer.ok) notePlayed(id);
  pcToast(answer.ok ? `「${name}」を作りました` : failureText(answer, 'このセットに切り替えられませんでした'));
  // Also after a refusal: the set is there.
  void loadSets();
  // Who has deleted it meanwhile gets another one.
  return answer.ok || answer.status === 404;
};

function RobloxLink() {
  const { allowed, paired = false } = RBX.value;
  if (!allowed) return null;
  const word = paired ? 'つながっています' : '未接続';
  return (
    <div style={{ gridColumn: '1 / -1' }}>
      <Panel
        title="Robloxとつなぐ"
        lamp={{ is: paired ? 'active' : 'idle', word }}
        action={
          <>
            <span class="panel-state">{word}</span>
            {paired && (
              <Button dense kind="quiet" onPress={unlinkRoblox}>
                解除
              </Button>
            )}
          </>
        }
      />
    </div>
  );
}
