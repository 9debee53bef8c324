import { Empty, Icon } from '../../../ui/index.ts';
import { BackButton, ErrorBox } from '../parts.tsx';
import { storeList } from '../store-list.ts';
import { isMine, mostUsedOf } from '../works.ts';
import { failure } from './getting.ts';
import { GoneTile, Tile } from './tile.tsx';
import { UsePanel } from './use-panel.tsx';

/** What the streamer has got. */
export function OwnedView() {
  const { works, gone } = storeList.value;
  const owned = works.filter(isMine);
  const count = owned.length + gone.length;
  const mostUsed = mostUsedOf(works);
  return (
    <>
      <BackButton to="list" />
      <header class="store-head">
        <Icon name="box" />
        <h1>手に入れた物</h1>
        <span>{`${count}件`}</span>
      </header>
      <p class="field-note">
        「配信に出す」を押すと、配信ソフト（OBS・TikTok LIVE Studio など）のブラウザソースに貼る URL が出ます。PC
        のゲームは「落とす」から。
      </p>
      <ErrorBox text={failure.value} />
      <UsePanel at="owned" />
      {count === 0 && <Empty icon="box" text="まだ手に入れた物はありません" />}
      <div class="store-tiles">
        {owned.map((work) => (
          <Tile key={work.id} work={work} at="owned" isMostUsed={mostUsed.includes(work)} />
        ))}
        {gone.map((work) => (
          <GoneTile key={`gone ${work.id}`} work={work} />
        ))}
      </div>
    </>
  );
}
