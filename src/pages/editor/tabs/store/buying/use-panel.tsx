/*
 * Shows how far the pressed work has come on its way into a stream: waiting, failed, or there with
 * a URL to copy and perhaps a sample. UsePanel decides from the shared `use` signal whether the
 * panel belongs at its place, and Panel draws that state and scrolls itself into view once, when
 * it mounts.
 */
import { useEffect, useRef } from 'preact/hooks';
import { Button, CopyField, FrameBox } from '../../../ui/index.ts';
import { webAddress } from '../addresses.ts';
import { storeList } from '../store-list.ts';
import { closeUse, type Use, use } from './getting.ts';

/** The address of the work that was pressed. In the list it shows only what was pressed there. */
export function UsePanel({ at }: Pick<Use, 'at'>) {
  const now = use.value;
  // The key joins id and state, so a step from waiting to there mounts a new Panel, which scrolls
  // into view again.
  return now && (at === 'owned' || now.at === at) ? <Panel key={`${now.id} ${now.is}`} now={now} /> : null;
}

function Panel({ now }: { now: Use }) {
  const box = useRef<HTMLElement>(null);
  // The tile that was pressed may stand far below.
  useEffect(() => box.current?.scrollIntoView({ block: 'nearest' }), []);
  const preview = now.is === 'there' && webAddress(now.preview);
  // A work that isn't in the list gets an empty title.
  const title = storeList.value.works.find(({ id }) => id === now.id)?.title ?? '';
  return (
    <section ref={box} class="panel store-use">
      <header class="panel-head">
        {now.is === 'there' ? <h3>{`${title} を配信に出す`}</h3> : <h3 data-no-i18n>{title}</h3>}
        {now.is !== 'waiting' && (
          <Button kind="quiet" onPress={closeUse}>
            閉じる
          </Button>
        )}
      </header>
      {now.is === 'waiting' && <p role="status">URL を用意しています…</p>}
      {now.is === 'failed' && <p role="alert">{now.text}</p>}
      {now.is === 'there' && (
        <>
          <p>
            この URL を配信ソフトのブラウザソースに貼ってください（幅 1920・高さ 1080
            がおすすめ）。ギフトやコメントが作品に届きます。
          </p>
          <CopyField value={now.url} label="配信ソフトに貼るURL" button="コピー" />
          {preview && <FrameBox isForeign title="見本" src={preview} width={1920} height={1080} />}
        </>
      )}
    </section>
  );
}
