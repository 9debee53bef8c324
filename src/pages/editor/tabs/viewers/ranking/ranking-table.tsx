import type { ViewerRow } from '../../../../../rules/editor/viewer-records.ts';
import { Icon, TickBox } from '../../../ui/index.ts';
import { type Sort, sort } from '../conditions.ts';
import { md, num } from '../formats.ts';
import { Coin, GiftPicture, Missing, Rank, RankedPerson } from '../parts.tsx';
import { type Column, Table } from '../table.tsx';
import { isMarking, picked } from './marking.ts';
import { pressViewer } from './press-viewer.ts';

const columns = (): Column[] => [
  ...(isMarking.value ? [{ label: '' }] : []),
  { label: '順位' },
  { label: '視聴者', icon: <Icon name="users" />, share: 24 },
  sorted('coins', { label: 'コイン', icon: <Coin />, share: 11 }),
  { label: 'ギフト', icon: <Icon name="gift" />, share: 8, isNumber: true },
  { label: 'よく送るギフト', icon: <Icon name="gift" />, share: 15 },
  sorted('comments', { label: 'コメント', icon: <Icon name="comment" />, share: 10 }),
  sorted('likes', { label: 'いいね', icon: <Icon name="heart" />, share: 10 }),
  sorted('days', { label: '来た日数', icon: <Icon name="calendar" />, share: 10 }),
  { label: '最後に来た日', icon: <Icon name="clock" />, share: 12, isNumber: true },
];

function sorted(key: Sort, column: Column): Column {
  return { ...column, isNumber: true, isSorted: key === sort.value };
}

export function RankingTable({ rows }: { rows: readonly ViewerRow[] }) {
  return (
    <Table columns={columns()}>
      {rows.map((row, index) => (
        <Row key={row.viewerId} row={row} rank={index + 1} />
      ))}
    </Table>
  );
}

function Row({ row, rank }: { row: ViewerRow; rank: number }) {
  const { viewerId, coins, gifts, comments, likes, days, lastDay, topGift } = row;
  const isPicked = picked.value.has(viewerId);
  const look = (key: Sort) => (key === sort.value ? 'vw-number vw-sorted' : 'vw-number');
  return (
    <tr class={isPicked ? 'vw-row vw-picked' : 'vw-row'} data-presses="one" onClick={() => pressViewer(row)}>
      {isMarking.value && (
        <td>
          <TickBox bare label="選ぶ" on={isPicked} onChange={() => {}} />
        </td>
      )}
      <td>
        <Rank rank={rank} />
      </td>
      <td>
        <RankedPerson person={row} />
      </td>
      <td class={`vw-coins ${look('coins')}`}>{num(coins)}</td>
      <td class="vw-number">{num(gifts)}</td>
      <td>
        {topGift ? (
          <span class="vw-gift">
            <GiftPicture src={topGift.imageUrl} />
            {`${topGift.name} ×${num(topGift.count)}`}
          </span>
        ) : (
          <Missing />
        )}
      </td>
      <td class={look('comments')}>{num(comments)}</td>
      <td class={look('likes')}>{num(likes)}</td>
      <td class={look('days')}>{`${num(days)}日`}</td>
      <td class="vw-number">{md(lastDay)}</td>
    </tr>
  );
}
