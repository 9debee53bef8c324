import type { StreamDay } from '../../../../../rules/editor/viewer-records.ts';
import { Button } from '../../../ui/index.ts';
import { changeOf, dur, num } from '../formats.ts';
import { seeDay } from '../inner-tabs.ts';
import { Avatar, ChangeTag, Gifts, Rank } from '../parts.tsx';
import { nameOf } from '../person.ts';
import { ResultTag, RivalName, Score } from '../review/battle-card.tsx';
import { more } from './period.ts';

/** One day's broadcast, compared with the one before it. */
export function StreamDetail({ stream, before }: { stream: StreamDay; before: StreamDay | undefined }) {
  const { day, coins, viewers, first, minutes, top, gifts = [] } = stream;
  const supporters = stream.supporters ?? (top ? [top] : []);
  const battles = more.shown.value?.battles.filter((battle) => battle.day === day) ?? [];
  const figures: [label: string, value: string, now: number, then: number | undefined][] = [
    ['コイン', num(coins), coins, before?.coins],
    ['来た人', `${num(viewers)}人`, viewers, before?.viewers],
    ['初めて', `${num(first)}人`, first, before?.first],
    ['長さ', dur(minutes), minutes, before?.minutes],
  ];
  return (
    <div class="vw-stream">
      <dl class="vw-figures">
        {figures.map(([label, value, now, then]) => {
          const change = changeOf(now, then);
          return (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
              {change && <ChangeTag change={change} before="前の回より" />}
              {!before && <span class="vw-change">前の回なし</span>}
            </div>
          );
        })}
      </dl>
      <section>
        <h4 class="vw-title">この回に応援してくれた人</h4>
        {supporters.length === 0 && <p class="vw-hint">記録なし</p>}
        <ol class="vw-fans">
          {supporters.map((person, index) => (
            <li key={`${person.platform}:${person.uniqueId ?? index}`}>
              <Rank rank={index + 1} />
              <Avatar person={person} />
              <span data-no-i18n>{nameOf(person)}</span>
              <b class="vw-coins">{num(person.coins)}</b>
            </li>
          ))}
        </ol>
      </section>
      {gifts.length > 0 && (
        <section>
          <h4 class="vw-title">よく届いたギフト</h4>
          <Gifts gifts={gifts} />
        </section>
      )}
      {battles.length > 0 && (
        <section>
          <h4 class="vw-title">この日のバトル</h4>
          <ul class="vw-day-battles">
            {battles.map((battle) => (
              <li key={battle.id}>
                <ResultTag result={battle.result} />
                <span class="vw-vs">vs</span>
                <RivalName battle={battle} />
                <Score battle={battle} />
              </li>
            ))}
          </ul>
        </section>
      )}
      <Button icon="users" onPress={() => seeDay(day)}>
        この日に来た人を見る
      </Button>
    </div>
  );
}
