/*
 * Shows the gift, like and comment rankings as cards with a preview, test and reset buttons, and
 * their settings. All three read one shared record, and RANKINGS tells which metric of it a card
 * stands for. An edit goes from SettingFields through change, which notes the card as last changed
 * and then hands the fields to changeRanking. Looks and totals are separate: one button puts the
 * settings back, the other clears what was counted.
 */
import { normalizeRankBlock } from '../../../../../rules/overlay/account-overlay.ts';
import { OV_STATIC, type StaticCard } from '../../../../../rules/overlay/catalogue/shelves.ts';
import type { RankingMetric } from '../../../../../rules/overlay/overlay-payload.ts';
import type { RankingSettings } from '../../../../../rules/overlay/overlay-settings.ts';
import { type AccountRankings, rankLookOf } from '../../../../../rules/overlay/ranking-looks.ts';
import type { MyScreenKind } from '../../../../../rules/records.ts';
import { StreamAddress } from '../../../frame/stream-address.tsx';
import { Badge, Button, Failed, Fold, Reading, SaveState } from '../../../ui/index.ts';
import {
  changeRanking,
  loadRankings,
  RankingPreview,
  rankings,
  SettingFields,
  withoutPastSeason,
} from '../../looks/index.ts';
import { lastChange, noteChange } from '../card/last-change.ts';
import { OverlayCard } from '../card/overlay-card.tsx';
import { cardButtons } from '../find/panes.ts';
import { CardPreview } from '../previews/card-preview.tsx';
import { NearBox } from '../previews/near-box.tsx';
import { PREVIEW_SIZES } from '../previews/orientation.ts';
import { basicsOf, DETAILS } from './ranking-fields.ts';
import { resetTotals, sendTest } from './ranking-totals.ts';

/** What a test and the totals are called. */
const RANKINGS: Readonly<
  Record<StaticCard, { metric: RankingMetric; part: MyScreenKind; test: string; totals: string }>
> = {
  ranking: {
    metric: 'gift',
    part: 'rankGift',
    test: '本番と同じ偽ギフトを1個流して見え方を確認',
    totals: 'ランキング',
  },
  likeranking: {
    metric: 'like',
    part: 'rankLike',
    test: '本番と同じ偽いいねを1個流して見え方を確認',
    totals: 'いいねランキング',
  },
  commentranking: {
    metric: 'comment',
    part: 'rankComment',
    test: '見本のコメント数を足して見え方を確認',
    totals: 'コメントランキング',
  },
};

/** As a new source of the streaming software has it. */
const { landscape: SIZE } = PREVIEW_SIZES;
/**
 * The look of an empty block, worked out once and shared by the cards. It fills gaps when drawing
 * and is what a reset writes, so it must not be changed in place.
 */
const DEFAULTS = normalizeRankBlock({});

/** In place of all of them, while there is nothing to show. */
export function RankingsState() {
  // Asked before the failure, so a later failed read doesn't push aside settings that are already
  // here.
  if (rankings.value.value) return null;
  if (!rankings.hasReadFailed.value) return <Reading />;
  return <Failed text="ランキングの設定を読み込めませんでした。通信を確認してください。" onRetry={loadRankings} />;
}

export function RankingCard({ card }: { card: StaticCard }) {
  // Nothing is drawn until the record has been read. RankingsState fills that time.
  const record = rankings.value.value;
  return record && <Ranking card={card} record={record} />;
}

function Ranking({ card, record }: { card: StaticCard; record: AccountRankings }) {
  // For example, the card "likeranking" has the metric "like", so its stream address ends in
  // ?view=ranking&metric=like and its card buttons get the part "rankLike".
  const { metric, part, test, totals } = RANKINGS[card];
  const { name: title, desc } = OV_STATIC[card];
  // Later spreads win: what rankLookOf returns goes over the defaults, and rankShowNumber counts
  // as off where it returns none.
  const look: RankingSettings = { ...DEFAULTS, rankShowNumber: false, ...rankLookOf(record, metric) };
  const change = (fields: Partial<RankingSettings>) => {
    // The record is shared, so this note is what ties the change to one card, both for undo and
    // for the save state at the bottom.
    noteChange(card, rankings);
    // A theme whose season is over is replaced along with whatever else is edited. The edited
    // fields are spread last, so a theme picked in this very change wins.
    const rankTheme = withoutPastSeason(look.rankTheme);
    // Another device may have chosen one since: it is written only when its season is over.
    changeRanking(metric, { ...(rankTheme !== look.rankTheme && { rankTheme }), ...fields });
  };
  const reset = () => {
    // What was typed just before is a step of its own.
    void rankings.flush();
    // A reset takes the same way as a single edit, so it is noted for this card too. It writes all
    // default fields in one change and leaves the totals alone.
    change(DEFAULTS);
  };
  const form = { settings: look, onChange: change };
  return (
    <OverlayCard
      card={card}
      kind={card}
      title={title}
      text={desc}
      marks={look.rankEnabled && <Badge>表示中</Badge>}
      preview={
        <CardPreview>
          <NearBox {...SIZE}>
            <RankingPreview metric={metric} {...SIZE} />
          </NearBox>
        </CardPreview>
      }
      actions={
        <>
          <StreamAddress query={`?view=ranking&metric=${metric}`} />
          <div class="overlay-card-buttons">
            <Button icon="send" title={test} onPress={() => sendTest(metric)}>
              テスト送信
            </Button>
            {cardButtons.value.map((CardButton) => (
              <CardButton key={CardButton.name} part={part} />
            ))}
          </div>
          <div class="overlay-card-buttons">
            <Button kind="quiet" title="表示設定を初期値に戻す" onPress={reset}>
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
      {/* They save themselves together. Only the one that was changed says so. */}
      {lastChange.value?.id === card && <SaveState state={rankings.state.value} />}
    </OverlayCard>
  );
}
