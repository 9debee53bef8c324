import { useEffect, useMemo, useRef } from 'preact/hooks';
import { normalizeRankBlock } from '../../../rules/overlay/account-overlay.ts';
import type { MyScreenKind, RankBlock } from '../../../rules/records.ts';
import { StreamAddress } from '../../editor/frame/stream-address.tsx';
import type { FormColumn } from '../../editor/overlay/looks/form/rows.ts';
import { SettingFields } from '../../editor/overlay/looks/form/setting-fields.tsx';
import { RankingPreview } from '../../editor/overlay/looks/ranking-preview.tsx';
import { PlaceButton } from '../../editor/overlay/my-screen/place-button.tsx';
import { PREVIEW_SIZES } from '../../editor/overlay/overlay-cards/previews/orientation.ts';
import { basicsOf, DETAILS } from '../../editor/overlay/overlay-cards/rankings/ranking-fields.ts';
import { resetTotals } from '../../editor/overlay/overlay-cards/rankings/ranking-totals.ts';
import type { SavedRecord } from '../../editor/saving/saved-record.ts';
import {
  addNotice,
  appAlert,
  appConfirm,
  Badge,
  Button,
  Failed,
  Fold,
  Reading,
  SaveState,
} from '../../editor/ui/index.ts';
import { streamerData } from '../page/streamer-data.ts';
import { isPlaced, readPlaced, togglePlaced } from './my-screen/placing.ts';
import { type CardMetric, rankedSetId, rankings, sendTest } from './rankings.ts';

const NAMES: Readonly<Record<CardMetric, { title: string; totals: string; part: MyScreenKind }>> = {
  gift: { title: 'ギフトランキング', totals: 'ランキング', part: 'rankGift' },
  like: { title: 'いいねランキング', totals: 'いいねランキング', part: 'rankLike' },
};

/** What only the newer editor offers stays as it is stored. */
const { rankLayout, rankTheme, rankShowGauge, ...DEFAULTS } = normalizeRankBlock({});
const columnsOf = (title: string): readonly FormColumn<RankBlock>[] =>
  [...basicsOf(title), DETAILS].map(({ rows }) => ({
    rows: rows.filter((row) => 'key' in row && row.key in DEFAULTS),
  }));

/** A ranking of viewers: how it looks, and what it counts. */
export function RankingCard({ metric }: { metric: CardMetric }) {
  const card = useRef<HTMLElement>(null);
  const { [metric]: record } = rankings;
  useEffect(
    () =>
      streamerData.subscribe(() => {
        // Another window may have changed it. What the hand is at stays as it is.
        if (!card.current?.contains(document.activeElement)) void record.read();
      }),
    [record],
  );
  useEffect(() => void readPlaced(), []);
  const look = record.value.value;
  return (
    <article ref={card} class="overlay-card">
      <header class="overlay-card-head">
        <h2>{NAMES[metric].title}</h2>
        {look?.rankEnabled && <Badge>表示中</Badge>}
        <SaveState state={record.state.value} />
      </header>
      {look && <Ranking metric={metric} look={look} />}
      {!look && !record.hasReadFailed.value && <Reading />}
      {!look && record.hasReadFailed.value && (
        <Failed text="ランキングの設定を読み込めませんでした。通信を確認してください。" onRetry={record.read} />
      )}
    </article>
  );
}

function Ranking({ metric, look }: { metric: CardMetric; look: RankBlock }) {
  const { [metric]: record } = rankings;
  const { title, totals, part } = NAMES[metric];
  const setId = rankedSetId.value;
  const news = useMemo(() => ({ type: 'plumivo-overlay-settings', settings: look }), [look]);
  return (
    <>
      <div class="overlay-card-preview">
        <RankingPreview
          metric={metric}
          {...PREVIEW_SIZES.landscape}
          src={`/overlay?view=ranking&metric=${metric}&preview=1&fit=1${setId === null ? '' : `&setId=${setId}`}`}
          look={news}
        />
        <StreamAddress query={`?view=ranking&metric=${metric}`} />
        <div class="overlay-card-buttons">
          <Button icon="send" onPress={() => sendTest(metric)}>
            テスト送信
          </Button>
          <PlaceButton part={part} isOn={isPlaced(part)} onToggle={togglePlaced} />
        </div>
        <div class="overlay-card-buttons">
          <Button kind="quiet" onPress={() => resetLook(record)}>
            設定を初期化
          </Button>
          <Button
            kind="danger"
            onPress={() =>
              setId === null ? appAlert('対象セットが未解決のためリセットできません') : resetTotals(metric, totals)
            }
          >
            集計をリセット
          </Button>
        </div>
      </div>
      <div class="overlay-card-form">
        <Fold title="表示設定" startsOpen>
          {columnsOf(title).map((column, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: they never change.
            <SettingFields key={index} column={column} settings={look} onChange={record.change} />
          ))}
        </Fold>
      </div>
    </>
  );
}

async function resetLook(record: SavedRecord<RankBlock>): Promise<void> {
  if (!(await appConfirm('表示設定をすべて初期値に戻します。よろしいですか？'))) return;
  // What was changed just before is a step of its own.
  void record.flush();
  record.change(DEFAULTS);
  if (await record.flush()) addNotice('✔ 初期値に戻しました');
}
