import type { ActionSet } from '../../../rules/records.ts';
import { resetWorld } from '../../editor/devices/minecraft/game-server.ts';
import { SetHeader } from '../../editor/sets/my-sets/set-header.tsx';
import { Button } from '../../editor/ui/index.ts';
import { IdsPanel } from '../account/ids-panel.tsx';
import { GameDownload, GamePanel } from '../game-server/game-panel.tsx';
import { LooksPanel } from '../looks/looks-panel.tsx';
import { goBack } from '../page/streamer-data.ts';
import { RuleList } from '../rules/rule-list.tsx';
import { renameSet } from './operations.ts';

/** The set that is open: its rules, and beside them all that belongs to it. Drawn anew for each set. */
export function SetView({ set }: { set: ActionSet }) {
  return (
    <>
      <GameDownload />
      <SetHeader name={set.name} saveLabel="保存" onBack={goBack} onRename={(typed) => renameSet(set, typed)}>
        <div class="sets-buttons">
          <Button kind="danger" onPress={() => resetWorld(set, false)}>
            ワールドリセット
          </Button>
        </div>
      </SetHeader>
      <div class="set-columns">
        <div class="set-main">
          <div class="set-panels set-panels-main">
            <LooksPanel set={set} />
            <RuleList set={set} />
          </div>
        </div>
        <div class="set-panels set-panels-side">
          <IdsPanel />
          <GamePanel setId={set.id} />
        </div>
      </div>
    </>
  );
}
