import type { ViewerRow } from '../../../../../rules/editor/viewer-records.ts';
import { Icon, type IconName, TickBox } from '../../../ui/index.ts';
import { type Sort, sort } from '../conditions.ts';
import { mnum, num } from '../formats.ts';
import { Coin, Figure, GiftPicture, Missing, Rank, RankedPerson } from '../parts.tsx';
import { isMarking, picked } from './marking.ts';
import { pressViewer } from './press-viewer.ts';

/** The ranking where it is narrow: what the list is sorted by stands large at the end of each card. */
export function RankingCards({ rows }: { rows: readonly ViewerRow[] }) {
  return (
    <ol class="vw-cards vw-ranking-cards">
      {rows.map((row, index) => (
        <Card key={row.viewerId} row={row} rank={index + 1} />
      ))}
    </ol>
  );
}

const SIGNS: Readonly<Record<Exclude<Sort, 'coins'>, { icon: IconName; label: string }>> = {
  comments: { icon: 'comment', label: 'コメント' },
  likes: { icon: 'heart', label: 'いいね' },
  days: { icon: 'calendar', label: '来た日数' },
};

function Card({ row, rank }: { row: ViewerRow; rank: number }) {
  const { viewerId, coins, days, topGift } = row;
  const key = sort.value;
  const isPicked = picked.value.has(viewerId);
  const text = (name: 'comments' | 'likes' | 'days') => (name === 'days' ? `${num(days)}日` : mnum(row[name], true));
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: a key presses the name or the box, and that comes here too.
    <li class={`vw-card ${isPicked ? 'vw-picked' : ''}`} data-presses="one" onClick={() => pressViewer(row)}>
      {isMarking.value && <TickBox bare label="選ぶ" on={isPicked} onChange={() => {}} />}
      <Rank rank={rank} />
      <RankedPerson person={row} />
      <strong class="vw-big">
        {key === 'coins' ? <Coin /> : <Icon name={SIGNS[key].icon} />}
        {key === 'coins' ? num(coins) : key === 'days' ? text(key) : num(row[key])}
      </strong>
      <div class="vw-card-line">
        {key !== 'coins' && (
          <span class="vw-figure" title="コイン">
            <Coin />
            {mnum(coins, true)}
          </span>
        )}
        {topGift ? (
          <span class="vw-gift" title={`${topGift.name} ×${num(topGift.count)}`}>
            <GiftPicture src={topGift.imageUrl} />
            {`×${num(topGift.count)}`}
          </span>
        ) : (
          <Missing />
        )}
        {(['comments', 'likes', 'days'] as const)
          .filter((name) => name !== key)
          .map((name) => (
            <Figure key={name} {...SIGNS[name]}>
              {text(name)}
            </Figure>
          ))}
      </div>
    </li>
  );
}
