import {
  Button,
  DateField,
  Empty,
  Failed,
  goOnAt,
  Icon,
  type IconName,
  isFocusLost,
  Reading,
  Segments,
  TextField,
  usePress,
} from '../../../ui/index.ts';
import { type Sort, search, sort, today, typed } from '../conditions.ts';
import { fmtDay, num } from '../formats.ts';
import { isNarrow } from '../narrow.ts';
import { Coin, Stat } from '../parts.tsx';
import { chooseMarkedDay, isMarking, markedDay, markPicked, picked, startMarking, stopMarking } from './marking.ts';
import { sayIsSample } from './press-viewer.ts';
import { ranking, readRanking, searchFor } from './ranking.ts';
import { RankingCards } from './ranking-cards.tsx';
import { RankingTable } from './ranking-table.tsx';

const SORTS: readonly { value: Sort; label: string }[] = [
  { value: 'coins', label: 'コイン順' },
  { value: 'comments', label: 'コメント順' },
  { value: 'likes', label: 'いいね順' },
  { value: 'days', label: '来た日数順' },
];

/** Who came in the period, and what they gave. */
export function RankingView() {
  return (
    <>
      {isNarrow.value ? <SortTiles /> : <Totals />}
      <div class="vw-tools">
        {!isNarrow.value && <Segments label="並び順" value={sort.value} options={SORTS} onChange={sortBy} />}
        <TextField
          bare
          search
          label="視聴者を探す"
          placeholder="名前・@IDで探す"
          value={typed.value}
          onChange={searchFor}
        />
        <Button icon="calendar" onPress={toggleMarking}>
          {markingLabel()}
        </Button>
      </div>
      {isMarking.value && <MarkingBand />}
      <List />
      <Notes />
    </>
  );
}

function sortBy(key: Sort) {
  sort.value = key;
  void readRanking();
}

function Totals() {
  const summary = ranking.shown.value?.summary;
  const total = (name: 'coins' | 'viewers' | 'comments' | 'likes') => summary && num(summary[name]);
  return (
    <dl class="vw-stats">
      <Stat label="合計コイン" value={total('coins') ?? null} note="期間内に受け取ったコイン" />
      <Stat label="参加してくれた人" value={total('viewers') ?? null} note="ギフトやコメントなどをした人" />
      <Stat label="コメント" value={total('comments') ?? null} note="期間内のコメント数" />
      <Stat label="いいね" value={total('likes') ?? null} note="期間内のいいね数" />
    </dl>
  );
}

const TILES: readonly {
  key: Sort;
  icon: IconName | null;
  label: string;
  total: 'coins' | 'comments' | 'likes' | 'viewers';
}[] = [
  { key: 'coins', icon: null, label: 'コイン', total: 'coins' },
  { key: 'comments', icon: 'comment', label: 'コメント', total: 'comments' },
  { key: 'likes', icon: 'heart', label: 'いいね', total: 'likes' },
  { key: 'days', icon: 'users', label: '来た人', total: 'viewers' },
];

/** On a phone the totals are also what the list is sorted by. */
function SortTiles() {
  const summary = ranking.shown.value?.summary;
  return (
    <div class="vw-tiles">
      {TILES.map(({ key, icon, label, total }) => (
        <button key={key} type="button" class="vw-tile" aria-pressed={sort.value === key} onClick={() => sortBy(key)}>
          <span>
            {icon ? <Icon name={icon} /> : <Coin />}
            {label}
          </span>
          <strong>{summary ? num(summary[total]) : '…'}</strong>
        </button>
      ))}
    </div>
  );
}

function markingLabel(): string {
  if (isMarking.value) return isNarrow.value ? 'やめる' : 'まとめて付けるのをやめる';
  return isNarrow.value ? 'まとめて出席' : 'まとめて出席を付ける';
}

function toggleMarking() {
  if (ranking.shown.value?.isSample) sayIsSample();
  else if (isMarking.value) stopMarking();
  else startMarking();
}

function MarkingBand() {
  const mark = usePress(async () => {
    if (await markPicked()) await readRanking();
  });
  return (
    <div class="vw-marking">
      <span>出席を付ける日</span>
      <DateField label="出席を付ける日" value={markedDay.value} max={today.value} onChange={chooseMarkedDay} />
      <strong>{`選んだ人：${picked.value.size}人`}</strong>
      <Button kind="main" disabled={picked.value.size === 0} onPress={mark}>
        この日に出席を付ける
      </Button>
      <small>下の表で人を選んでください（もう来ている人は飛ばします）</small>
    </div>
  );
}

function List() {
  if (ranking.failure.value) return <Failed text={ranking.failure.value} onRetry={() => readRanking()} />;
  const list = ranking.shown.value;
  if (!list?.rows.length) return ranking.isReading.value || !list ? <Reading /> : <Nobody />;
  const left = list.matched - list.received;
  return (
    <>
      {isNarrow.value ? <RankingCards rows={list.rows} /> : <RankingTable rows={list.rows} />}
      {left > 0 && (
        <p class="vw-more">
          <Button key={list.received} disabled={ranking.isReading.value} onPress={() => readMore(list.rows.length)}>
            {`もっと見る（あと ${num(left)} 人）`}
          </Button>
        </p>
      )}
    </>
  );
}

/** The button goes on below those who come, or is gone: the keyboard goes on at the first of them. */
async function readMore(shown: number) {
  await readRanking('next');
  setTimeout(() => {
    if (isFocusLost()) goOnAt(document.querySelectorAll<HTMLElement>('.vw-person')[shown]);
  });
}

function Nobody() {
  if (search.value) return <Empty icon="search" text="見つかりませんでした。" />;
  return (
    <Empty icon="users" text="この期間に来た人の記録はまだありません。">
      <p>配信サイトに接続して配信すると、ここに溜まっていきます。</p>
    </Empty>
  );
}

function Notes() {
  const since = fmtDay(ranking.shown.value?.giftsSince);
  return (
    <ul class="vw-notes">
      <li>・「来た日数」には、手で付けた出席も入ります。</li>
      {since && <li>{`・「よく送るギフト」は ${since} から記録しています（それより前の分は出ません）。`}</li>}
      <li>・同じ人でも、配信サイトが違うと別の人として並びます。</li>
    </ul>
  );
}
