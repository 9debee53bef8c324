import { GuideLink } from '../../frame/guide-link.tsx';
import { openSetAssets } from './asset-news.ts';
import { AssetsLine } from './assets-line.tsx';
import { currentSetId, currentSetName, goBack } from './open-set.ts';
import { Panels } from './panels.tsx';
import { SetHeader } from './set-header.tsx';
import { saveRenameEdit } from './set-operations.ts';

/** The set that is open. What it consists of comes from the features that registered a panel. */
export function SetView() {
  return (
    <>
      <SetHeader
        name={currentSetName.value}
        guide={<GuideLink page="gift-action" />}
        onBack={goBack}
        onRename={(typed) => saveRenameEdit(currentSetId.peek() ?? 0, typed)}
      >
        <AssetsLine news={openSetAssets.value} />
      </SetHeader>
      <Panels place="top" />
      <div class="set-columns">
        <div class="set-main">
          <Panels place="main" />
        </div>
        <Panels place="side" />
      </div>
    </>
  );
}
