import { signal } from '@preact/signals';
import { normalizeRankBlock } from '../../../rules/overlay/account-overlay.ts';
import type { RankingMetric } from '../../../rules/overlay/overlay-payload.ts';
import type { RankingSettings } from '../../../rules/overlay/overlay-settings.ts';
import { type AccountRankings, rankLookOf } from '../../../rules/overlay/ranking-looks.ts';
import { StreamAddress } from '../frame/stream-address.tsx';
import { changeRanking, RankingPreview, rankings, SettingFields, withoutPastSeason } from '../looks/index.ts';
import { Button, Fold, SaveState } from '../ui/index.ts';
import { OverlayCard } from './overlay-card.tsx';
import { basicsOf, DETAILS } from './ranking-fields.ts';
import { resetTotals, sendTest } from './ranking-totals.ts';

const NAMES: Record<RankingMetric, { title: string; text: string; test: string; totals: string }> = {
  gift: {
    title: 'ギフトランキング',
    text: '視聴者のギフト累計を上位N人でランキング表示',
    test: '本番と同じ偽ギフトを1個流して見え方を確認',
    totals: 'ランキング',
  },
  like: {
    title: 'いいねランキング',
    text: '視聴者のいいね累計を上位N人でランキング表示',
    test: '本番と同じ偽いいねを1個流して見え方を確認',
    totals: 'いいねランキング',
  },
  comment: {
    title: 'コメントランキング',
    text: '視聴者のコメント数を上位N人でランキング表示',
    test: '見本のコメント数を足して見え方を確認',
    totals: 'コメントランキング',
  },
};

const DEFAULTS = normalizeRankBlock({});
/** They save themselves together. Only the one that was changed says so. */
const changedLast = signal<RankingMetric | null>(null);

interface RankingCardProps {
  metric: RankingMetric;
  record: AccountRankings;
}

export function RankingCard({ metric, record }: RankingCardProps) {
  const { title, text, test, totals } = NAMES[metric];
  const look: RankingSettings = { ...DEFAULTS, rankShowNumber: false, ...rankLookOf(record, metric) };
  const change = (fields: Partial<RankingSettings>) => {
    changedLast.value = metric;
    changeRanking(metric, { rankTheme: withoutPastSeason(look.rankTheme), ...fields });
  };
  const form = { settings: look, onChange: change };
  return (
    <OverlayCard
      title={title}
      text={text}
      isShown={look.rankEnabled}
      preview={<RankingPreview metric={metric} width={800} height={600} />}
      actions={
        <>
          <StreamAddress query={`?view=ranking&metric=${metric}`} />
          <div class="overlay-card-buttons">
            <Button icon="send" title={test} onPress={() => sendTest(metric)}>
              テスト送信
            </Button>
            <Button kind="quiet" title="表示設定を初期値に戻す" onPress={() => change(DEFAULTS)}>
              設定を初期化
            </Button>
            <Button kind="danger" title="順位の集計を0に戻す" onPress={() => resetTotals(metric, totals)}>
              集計をリセット
            </Button>
          </div>
        </>
      }
    >
      {basicsOf(title).map((column, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they never change.
        <SettingFields key={index} column={column} {...form} />
      ))}
      <Fold title="詳細設定">
        <SettingFields column={DETAILS} {...form} />
      </Fold>
      {changedLast.value === metric && <SaveState state={rankings.state.value} />}
    </OverlayCard>
  );
}
