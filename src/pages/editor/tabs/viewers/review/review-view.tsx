/*
 * Draws the review of the audience: figures on top, then streams beside battles, then three lists
 * of people. All of it comes from one answer, which ReviewView reads and hands down in parts. The
 * one state kept here is the place of the opened battle: a press in the battle list sets it, and
 * ReviewView reads it to draw that battle's card below. The parts for people share one card and
 * one row, and differ in their facts and in the mark at the end.
 */
import { signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import type { Person, ViewerReview } from '../../../../../rules/editor/viewer-records.ts';
import { Joined } from '../../../ui/index.ts';
import { BATTLES_SINCE, hm, md, NONE, num } from '../formats.ts';
import { Avatar, PersonName, Stat } from '../parts.tsx';
import { BattleCard, ResultTag, Rival, RivalName, Score } from './battle-card.tsx';
import { returnNote } from './return-note.ts';
import { review } from './review.ts';

/** The place of the battle that is shown in full, or -1. */
const opened = signal(-1);

/** Who comes back, who helps without gifts, who comes less often. */
export function ReviewView() {
  // Reading the signal here makes the view follow each new answer. Before the first one there is
  // nothing to draw.
  const data = review.shown.value;
  if (!data) return null;
  // Missing lists become empty ones, so that the parts below can count and map them without
  // asking.
  const { battles = [], nonGift = [], slow = [], longs = [] } = data;
  // Undefined for -1 and for a place past the end of the list, and then no card is drawn.
  const battle = battles[opened.value];
  return (
    <>
      <Summary data={data} />
      <div class="vw-columns">
        <Streams streams={data.streams ?? []} />
        <Battles battles={battles} />
      </div>
      {battle && <BattleCard battle={battle} />}
      <div class="vw-columns">
        <PeopleCard
          title="ギフト以外で支えてくれた人"
          hint="コメント・いいね・シェアの多い人。ギフトの表には出てこない人です。"
          empty="まだいません"
        >
          {nonGift.map((person, index) => {
            // A count of 0 leaves the number 0 here and not a text, and the filter below drops it.
            // Somebody with 12 comments, no shares and 300 likes gets two facts.
            const parts = [
              person.comments && `コメント ${num(person.comments)}`,
              person.shares && `シェア ${num(person.shares)}`,
              person.likes && `いいね ${num(person.likes)}`,
            ];
            return (
              <PersonRow
                key={keyOf(person, index)}
                person={person}
                facts={parts.filter((part) => typeof part === 'string')}
              >
                <b class={index === 0 ? 'vw-gold-text' : undefined}>{`${index + 1}位`}</b>
              </PersonRow>
            );
          })}
        </PeopleCard>
        <PeopleCard
          title="来るペースが落ちた人"
          hint="前は毎回のように来ていたのに、最近は間があいている人です。"
          empty="いません"
        >
          {slow.map((person, index) => (
            <PersonRow
              key={keyOf(person, index)}
              person={person}
              facts={[`前の4週 ${person.before}回 → この4週 ${person.recent}回・最後 ${md(person.lastDay)}`]}
            >
              <b class="vw-down">{`▼ ${person.before - person.recent}回`}</b>
            </PersonRow>
          ))}
        </PeopleCard>
        <PeopleCard
          title="長く来てくれている人"
          hint="初めて来た日から数えます（記録を始めた日より前は数えません）。"
          empty="まだいません"
        >
          {longs.map((person, index) => (
            <PersonRow
              key={keyOf(person, index)}
              person={person}
              facts={[`${md(person.since)} から・来た日 ${num(person.total)}日`]}
            >
              <b class="vw-gold-text">{`${num(person.span)}日`}</b>
            </PersonRow>
          ))}
        </PeopleCard>
      </div>
      <ul class="vw-notes">
        <li>・視聴者の数字は、いま貯まっている日ごとの記録から作っています。</li>
        <li>{`・バトルは ${BATTLES_SINCE} から記録しています（それより前のバトルは出ません）。`}</li>
      </ul>
    </>
  );
}

/**
 * The platform is part of the key because two sites may have the same handle. Without a handle the
 * place in the list has to do; it holds no colon, so it can't equal a key of the other kind.
 */
function keyOf({ platform, uniqueId }: Person, index: number): string {
  return uniqueId ? `${platform}:${uniqueId}` : String(index);
}

/**
 * The last entry is shown as the latest stream, so the streams must come oldest first. A return
 * rate of 0 is a real value and is shown as 0%; the placeholder is for a missing one.
 */
function Summary({ data: { streams = [], returnRate, nonGiftN, slowN } }: { data: ViewerReview }) {
  const last = streams.at(-1);
  return (
    <dl class="vw-stats">
      <Stat
        label="前回 来てくれた人"
        value={last ? `${num(last.first + last.again + last.regular)}人` : NONE}
        note={
          last ? `初めて ${last.first}・また来た ${last.again}・常連 ${last.regular}` : '配信の記録がまだありません'
        }
      />
      <Stat
        label="初めての人がまた来た割合"
        value={returnRate?.now == null ? NONE : `${returnRate.now}%`}
        note={returnNote(returnRate)}
      />
      <Stat
        label="ギフト以外で応援してくれた人"
        value={`${num(nonGiftN)}人`}
        note="直近30日・コメント・いいね・シェアだけの人"
      />
      <Stat label="来るペースが落ちた常連さん" value={`${num(slowN)}人`} note="前の4週は4回以上・この4週は半分以下" />
    </dl>
  );
}

/**
 * ReviewView has already put an empty list in place of a missing one.
 */
interface StreamsProps {
  streams: NonNullable<ViewerReview['streams']>;
}

/**
 * Pixels of the bar for the stream with the most viewers. The others are measured against it.
 */
const BAR_HEIGHT = 130;

/**
 * The totals come first because each bar's height needs the largest. Streams of 40 and 10 viewers
 * get 130 and 33 pixels. The 1 in the maximum prevents a division by zero when nobody came.
 */
function Streams({ streams }: StreamsProps) {
  const totals = streams.map(({ first, again, regular }) => first + again + regular);
  const most = Math.max(1, ...totals);
  return (
    <section class="vw-panel">
      <h3 class="vw-title">
        配信ごとの顔ぶれ
        <small>{`直近 ${streams.length} 回`}</small>
      </h3>
      {streams.length === 0 && <p class="vw-hint">配信の記録がまだありません</p>}
      <ol class="vw-bars">
        {streams.map(({ day, first, again, regular }, index) => {
          // With a total of 0 the bar still gets 2 pixels, and the first part grows by 1 to fill
          // it, since all three would otherwise have no share of it.
          const total = totals[index] ?? 0;
          return (
            <li key={day}>
              <span>{`${total}人`}</span>
              <div class="vw-stack" style={{ blockSize: `${Math.max(2, Math.round((BAR_HEIGHT * total) / most))}px` }}>
                <i class="vw-green" style={{ flexGrow: total ? first : 1 }} />
                <i class="vw-blue" style={{ flexGrow: again }} />
                <i class="vw-gold" style={{ flexGrow: regular }} />
              </div>
              <span>{md(day)}</span>
            </li>
          );
        })}
      </ol>
      <ul class="vw-key">
        <li class="vw-key-green">初めて</li>
        <li class="vw-key-blue">また来た（2〜4回目）</li>
        <li class="vw-key-gold">常連（5回以上）</li>
      </ul>
      <p class="vw-hint">黄色が増えていれば、来る人が根づいています。</p>
    </section>
  );
}

/**
 * The places counted here are those that ReviewView looks up, so both must get the same list in
 * the same order.
 */
function Battles({ battles }: { battles: NonNullable<ViewerReview['battles']> }) {
  return (
    <section class="vw-panel">
      <h3 class="vw-title">
        バトル
        <small>{`直近 ${battles.length} 回`}</small>
      </h3>
      {battles.length === 0 && <p class="vw-hint">バトルの記録はまだありません（これから記録する分です）。</p>}
      <ul class="vw-battle-list">
        {battles.map((battle, index) => (
          <li key={battle.id}>
            <button
              type="button"
              aria-expanded={opened.value === index}
              onClick={() => {
                // A second press closes the battle. As one number holds the state, opening another
                // closes the former.
                opened.value = opened.value === index ? -1 : index;
              }}
            >
              <span>{hm(battle.endMs)}</span>
              <Rival battle={battle} />
              <RivalName battle={battle} />
              <ResultTag result={battle.result} />
              <Score battle={battle} />
            </button>
          </li>
        ))}
      </ul>
      <p class="vw-hint">行を押すと、その1戦の点の動きと応援してくれた人が出ます。</p>
    </section>
  );
}

interface PeopleCardProps {
  title: string;
  hint: string;
  empty: string;
  /**
   * This must be the array of one map call and nothing beside it. PeopleCard takes its length as
   * the number of people; with a second child the length would be 2 even without anybody, and the
   * text for an empty list would never show.
   */
  children: ComponentChildren[];
}

function PeopleCard({ title, hint, empty, children }: PeopleCardProps) {
  return (
    <section class="vw-panel">
      <h3 class="vw-title">{title}</h3>
      {children.length ? <ol class="vw-people">{children}</ol> : <p class="vw-hint">{empty}</p>}
      <p class="vw-hint">{hint}</p>
    </section>
  );
}

/**
 * The facts go under the name, and the children at the end of the row: a rank, a fall or a number
 * of days.
 */
function PersonRow({ person, facts, children }: { person: Person; facts: string[]; children: ComponentChildren }) {
  return (
    <li>
      <Avatar person={person} />
      <div>
        <PersonName person={person} />
        <small class="vw-below">
          <Joined parts={facts} />
        </small>
      </div>
      {children}
    </li>
  );
}
