import type { GiftTotal } from '../../../../../rules/editor/viewer-records.ts';
import { Empty, TextField } from '../../../ui/index.ts';
import { num } from '../formats.ts';
import { isNarrow } from '../narrow.ts';
import { GiftPicture, Missing, Who } from '../parts.tsx';
import { type Column, Table } from '../table.tsx';
import { giftSearch, moreGifts } from './arrange.ts';
import { giftsCsv } from './csv.ts';
import { ListFrame } from './list-frame.tsx';
import { giftTotals } from './totals.ts';

const COLUMNS: readonly Column[] = [
  { label: 'ギフト', share: 26 },
  { label: '個数', isNumber: true },
  { label: 'コイン', isNumber: true },
  { label: '送った人', isNumber: true },
  { label: 'いちばん送った人', share: 36 },
];

/** What was given, kind by kind. */
export function GiftsView() {
  return (
    <ListFrame
      list="gifts"
      totals={giftTotals}
      csvName="ギフト"
      csv={({ gifts }) => giftsCsv(moreGifts(gifts, giftSearch.value))}
      tools={
        <TextField
          bare
          search
          eager
          label="ギフトを探す"
          placeholder="ギフトの名前・送った人で探す"
          value={giftSearch.value}
          onChange={(text) => {
            giftSearch.value = text;
          }}
        />
      }
    >
      {({ gifts }) => <Gifts gifts={gifts} />}
    </ListFrame>
  );
}

function Gifts({ gifts }: { gifts: readonly GiftTotal[] }) {
  const found = moreGifts(gifts, giftSearch.value);
  const most = Math.max(1, ...gifts.map(({ coins }) => coins));
  if (found.length === 0) {
    const text = giftSearch.value.trim() ? '見つかりませんでした。' : 'この期間のギフトの記録はありません。';
    return <Empty icon="gift" text={text} />;
  }
  if (isNarrow.value) {
    return (
      <ol class="vw-cards">
        {found.map((gift) => (
          <Card key={gift.name} gift={gift} most={most} />
        ))}
      </ol>
    );
  }
  return (
    <Table columns={COLUMNS}>
      {found.map((gift) => (
        <Row key={gift.name} gift={gift} most={most} />
      ))}
    </Table>
  );
}

interface GiftProps {
  gift: GiftTotal;
  /** The coins of the gift that brought the most. */
  most: number;
}

function Row({ gift, most }: GiftProps) {
  const { count, coins, senders, top } = gift;
  return (
    <tr>
      <td>
        <Named gift={gift} most={most} />
      </td>
      <td class="vw-number">{`×${num(count)}`}</td>
      <td class="vw-number vw-coins">{num(coins)}</td>
      <td class="vw-number">{`${num(senders)}人`}</td>
      <td>{top ? <Who person={top} mark={`×${num(top.count)}`} /> : <Missing />}</td>
    </tr>
  );
}

function Named({ gift, most }: GiftProps) {
  // Some gifts' names are words of the dictionaries.
  const { name: word, imageUrl, coins } = gift;
  return (
    <div class="vw-named-gift">
      <GiftPicture src={imageUrl} />
      <div>
        <span title={word}>{word}</span>
        <i class="vw-meter" style={{ inlineSize: `${Math.max(2, Math.round((100 * coins) / most))}%` }} />
      </div>
    </div>
  );
}

function Card({ gift, most }: GiftProps) {
  const { count, coins, senders, top } = gift;
  return (
    <li class="vw-card">
      <div class="vw-card-line">
        <Named gift={gift} most={most} />
        <b class="vw-big">{num(coins)}</b>
      </div>
      <div class="vw-card-line">
        <span>{`×${num(count)} 個`}</span>
        <span>{`${num(senders)}人 が送った`}</span>
      </div>
      {top && (
        <div class="vw-card-line">
          いちばん
          <Who person={top} mark={`×${num(top.count)}`} />
        </div>
      )}
    </li>
  );
}
