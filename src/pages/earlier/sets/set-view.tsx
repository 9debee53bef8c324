import type { ActionSet } from '../../../rules/records.ts';
import { Button } from '../../editor/ui/index.ts';
import { IdsPanel } from '../account/ids-panel.tsx';
import { LooksPanel } from '../looks/looks-panel.tsx';
import { goBack } from '../page/streamer-data.ts';
import { RuleList } from '../rules/rule-list.tsx';

/** The set that is open: its rules, and beside them all that belongs to it. Drawn anew for each set. */
export function SetView({ set }: { set: ActionSet }) {
  return (
    <>
      <header class="set-header">
        <Button kind="quiet" icon="back" onPress={goBack}>
          セット一覧
        </Button>
        <h1 title={set.name}>{set.name}</h1>
      </header>
      <LooksPanel set={set} />
      <div class="set-columns">
        <div class="set-main">
          <RuleList set={set} />
        </div>
        <div class="set-panels set-panels-side">
          <IdsPanel />
        </div>
      </div>
    </>
  );
}
