import { setNeeds } from '../../rules/rule-list/index.ts';
import { Button, Panel, TX } from '../../ui/index.ts';
import { isCodeShown, openRobloxGame, RBX, showLinkCode, unlinkRoblox } from './roblox.ts';

/** Beside an open set that reaches Roblox, and wherever there is a link. */
export function RobloxPanel() {
  const state = RBX.value;
  const { allowed, paired = false, live = false, robloxUserId, enabled, launch, code } = state;
  const { roblox, robloxEgg } = setNeeds.value;
  if (!allowed || !(roblox || paired)) return null;
  // Opening it links it, too.
  const opensGame = robloxEgg && Boolean(launch?.fendaro);
  const word = paired ? `${TX('つながっています')}（ID ${robloxUserId}）${live ? '' : TX('・ゲーム停止中')}` : '未接続';
  return (
    <Panel title="Roblox" lamp={{ is: paired ? (live ? 'active' : 'waiting') : 'idle', word }}>
      <p class="panel-state">{word}</p>
      {code && isCodeShown.value && !opensGame && (
        <div class="roblox-code">
          <output>{code.code}</output>
          <p class="panel-note">{codeNote(code.expiresAt, Date.now())}</p>
        </div>
      )}
      {enabled === false && <p class="panel-bad">サーバーの準備がまだです（ゲームから取りに来られません）</p>}
      <div class="panel-buttons">
        {opensGame ? (
          <Button kind="main" icon="play" onPress={() => openRobloxGame('fendaro')}>
            Fendaroを開く
          </Button>
        ) : (
          <Button kind={paired ? 'quiet' : 'normal'} onPress={showLinkCode}>
            {paired ? '別のRobloxとつなぎ直す' : 'Robloxとつなぐ'}
          </Button>
        )}
        {paired && (
          <Button kind="danger" onPress={unlinkRoblox}>
            解除
          </Button>
        )}
      </div>
    </Panel>
  );
}

export function codeNote(expiresAt: number, now: number): string {
  const seconds = Math.max(0, Math.round((expiresAt - now) / 1000));
  const left = `あと${Math.floor(seconds / 60)}分${seconds % 60}秒`;
  return `Robloxのゲームの画面でこの番号を入れてください（${left}・1回だけ使えます）`;
}
