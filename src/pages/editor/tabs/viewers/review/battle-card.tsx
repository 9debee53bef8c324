/*
 * Draws one battle as a card: who played, how it ended, how the points moved and whose points they
 * were. The figures are worked out once from the record and handed down to the tags, the chart's
 * figures and the shares, so that these agree with each other. The small pieces for the rival, the
 * result and the score take the whole record and stand alone, so that a list of battles can use
 * them too.
 */
import type { BattleRecord } from '../../../../../rules/editor/viewer-records.ts';
import { Badge } from '../../../ui/index.ts';
import { hm, num } from '../formats.ts';
import { Avatar, Handle, Rank } from '../parts.tsx';
import { type BattleFigures, battleLines, battleStats, battleTags, CHART, fanShares } from './battle.ts';
import { resultWord } from './result.ts';

/**
 * Looks for the two results with a class of their own. Any other, 'cut' among them, gets the look
 * of a draw, while resultWord still gives 'cut' its own word.
 */
const LOOKS: Readonly<Record<string, string>> = { win: 'won', lose: 'lost' };

export function ResultTag({ result }: Pick<BattleRecord, 'result'>) {
  return <span class={`vw-result vw-${LOOKS[result] ?? 'drawn'}`}>{resultWord(result)}</span>;
}

/** Battles are TikTok's. */
export function Rival({ battle: { oppName, oppHandle, oppAvatar } }: { battle: BattleRecord }) {
  return <Avatar person={{ nickname: oppName, uniqueId: oppHandle, avatarUrl: oppAvatar, platform: 'tiktok' }} />;
}

/**
 * The handle stands in for an empty name. The general word for the rival comes last and goes
 * without data-no-i18n, since it is a word of the page and not somebody's name.
 */
export function RivalName({ battle: { oppName, oppHandle } }: { battle: BattleRecord }) {
  const name = oppName || oppHandle;
  return name ? <span data-no-i18n>{name}</span> : <span>相手</span>;
}

export function Score({ battle: { my, opp } }: { battle: BattleRecord }) {
  return <span class="vw-score">{`${num(my)} − ${num(opp)}`}</span>;
}

/** One battle from start to end, and who helped to win it. */
export function BattleCard({ battle }: { battle: BattleRecord }) {
  // The tags need the turns and the fan total, so the figures come first. The list below shows ten
  // fans in the order of the record, but the count in its title and the shares take in all of
  // them.
  const figures = battleStats(battle);
  const tags = battleTags(battle, figures);
  const { endMs, oppHandle, result, fans } = battle;
  return (
    <article class="vw-battle">
      <header>
        <span>{hm(endMs)}</span>
        <Rival battle={battle} />
        <span class="vw-vs">vs</span>
        <strong>
          <RivalName battle={battle} />
        </strong>
        <Handle uniqueId={oppHandle} />
        <ResultTag result={result} />
        <Score battle={battle} />
      </header>
      {tags.length > 0 && (
        <p class="vw-tags">
          {tags.map((tag) => (
            <Badge key={tag}>{tag}</Badge>
          ))}
        </p>
      )}
      <div class="vw-battle-parts">
        <section>
          <h4 class="vw-title">点の動き</h4>
          <Course battle={battle} figures={figures} />
        </section>
        <section>
          <h4 class="vw-title">
            この1戦を応援してくれた人
            <small>{`${fans.length}人`}</small>
          </h4>
          {fans.length === 0 && <p class="vw-hint">記録がありません</p>}
          <ol class="vw-fans">
            {fans.slice(0, 10).map(({ id, name, avatar, score }, index) => (
              <li key={id || name}>
                <Rank rank={index + 1} />
                <Avatar person={{ nickname: name, avatarUrl: avatar, platform: 'tiktok' }} />
                <span data-no-i18n>{name}</span>
                <b class="vw-coins">{num(score)}</b>
              </li>
            ))}
          </ol>
          <Shares battle={battle} total={figures.fanTotal} />
        </section>
      </div>
    </article>
  );
}

/**
 * The guides stand at the heights that battleLines draws to: 144 is zero points, 6 is the highest
 * score of either side, and 98 and 52 are a third and two thirds of it. Whoever changes that scale
 * must change these too. The shaded last minute reaches to the right edge: in a battle of 100
 * seconds it begins at 224 and is 336 wide. Without a recorded course a hint replaces the chart,
 * and the figures stay.
 */
function Course({ battle, figures: { lead, turns, lastMinute } }: { battle: BattleRecord; figures: BattleFigures }) {
  const lines = battleLines(battle);
  const { width, height } = CHART;
  return (
    <>
      {lines ? (
        <svg
          class="vw-course"
          viewBox={`0 0 ${width} ${height}`}
          preserveAspectRatio="none"
          role="img"
          aria-label="点の動き"
        >
          {[6, 52, 98, 144].map((y) => (
            <line key={y} class="vw-guide" x1={0} x2={width} y1={y} y2={y} />
          ))}
          {lines.lastMinute !== null && (
            <rect class="vw-last-minute" x={lines.lastMinute} width={width - lines.lastMinute} height={height} />
          )}
          <polyline class="vw-theirs" points={lines.theirs} />
          <polyline class="vw-ours" points={lines.ours} />
        </svg>
      ) : (
        <p class="vw-hint">点の動きは記録できませんでした（バトルの途中からつないだときなど）。</p>
      )}
      <ul class="vw-key">
        <li class="vw-key-gold">自分</li>
        <li class="vw-key-grey">相手</li>
        <li class="vw-key-orange">最後の1分</li>
      </ul>
      <dl class="vw-figures">
        <div>
          <dt>差がいちばん開いた</dt>
          <dd>{num(lead)}</dd>
        </div>
        <div>
          <dt>逆転</dt>
          <dd>{`${turns}回`}</dd>
        </div>
        <div>
          <dt>最後の1分で入った</dt>
          <dd class="vw-orange">{num(lastMinute)}</dd>
        </div>
      </dl>
    </>
  );
}

/**
 * Colours by place among the shares. Places stay true although fanShares drops empty groups,
 * because the groups fill up in order: without a second supporter there is no sixth either.
 */
const SHARE_KEYS = ['gold', 'blue', 'dark'];

/**
 * Widths grow with the scores themselves, not with the rounded percents, so the bar is right even
 * where the percents add up to 101. Without fans or points there are no shares, and nothing is
 * drawn.
 */
function Shares({ battle: { fans }, total }: { battle: BattleRecord; total: number }) {
  const shares = fanShares(fans, total);
  if (shares.length === 0) return null;
  return (
    <>
      <div class="vw-shares">
        {shares.map(({ label, score }, index) => (
          <span key={label} class={`vw-${SHARE_KEYS[index]}`} style={{ flexGrow: score }} />
        ))}
      </div>
      <ul class="vw-key">
        {shares.map(({ label, percent }, index) => (
          <li key={label} class={`vw-key-${SHARE_KEYS[index]}`}>
            <span>{label}</span>
            {` ${percent}%`}
          </li>
        ))}
      </ul>
    </>
  );
}
