import { loadRankings, rankings } from '../looks/index.ts';
import { Failed, Guarded } from '../ui/index.ts';
import { RankingCard } from './ranking-card.tsx';

export function OverlayTab() {
  return (
    <div class="overlay-cards">
      <Guarded name="ランキング">
        <RankingCards />
      </Guarded>
    </div>
  );
}

function RankingCards() {
  const record = rankings.value.value;
  if (record) {
    return (
      <>
        <RankingCard metric="gift" record={record} />
        <RankingCard metric="like" record={record} />
        <RankingCard metric="comment" record={record} />
      </>
    );
  }
  if (!rankings.hasReadFailed.value) return <span class="ring" />;
  return <Failed text="ランキングの設定を読み込めませんでした。通信を確認してください。" onRetry={loadRankings} />;
}
