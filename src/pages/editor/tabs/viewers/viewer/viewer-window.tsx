import { Badge, Failed, Reading, Window } from '../../../ui/index.ts';
import { num } from '../formats.ts';
import { Avatar, Gifts, Handle, PersonName } from '../parts.tsx';
import { failMsg } from '../source.ts';
import { Calendar } from './calendar.tsx';
import { MemoForm } from './memo-form.tsx';
import { leaveDetail, type OpenedViewer, openedViewer, readMonth } from './opened-viewer.ts';

/** Who somebody is, whatever the period. */
export function ViewerWindow() {
  const { value: viewer } = openedViewer;
  if (!viewer) return null;
  const { value: facts } = viewer.facts;
  const { value: state } = viewer.month.state;
  return (
    <Window wide title={<Head viewer={viewer} />} onClose={() => leaveDetail(viewer)}>
      {facts ? (
        <Facts viewer={viewer} />
      ) : state.is === 'failed' ? (
        <Failed text={failMsg(state)} onRetry={() => readMonth(viewer)} />
      ) : (
        <Reading />
      )}
    </Window>
  );
}

function Head({ viewer: { facts, listed } }: { viewer: OpenedViewer }) {
  const person = facts.value?.viewer ?? listed;
  const { isModerator, isSubscriber, isFollower, teamLevel } = facts.value?.viewer ?? {};
  return (
    <span class="vw-viewer-head">
      <Avatar person={person} />
      <PersonName person={person} />
      <Handle uniqueId={person.uniqueId} />
      {isModerator && <Badge>モデレーター</Badge>}
      {isSubscriber && <Badge>サブスク</Badge>}
      {isFollower && <Badge>フォロワー</Badge>}
      {Boolean(teamLevel) && <Badge>{`ファンクラブ Lv${teamLevel}`}</Badge>}
    </span>
  );
}

function Facts({ viewer }: { viewer: OpenedViewer }) {
  const { value: facts } = viewer.facts;
  if (!facts) return null;
  const { totals, totalDays, streak, topGifts } = facts;
  const figures: [string, string][] = [
    ['合計コイン', num(totals.coins)],
    ['来た日数', `${num(totalDays)}日`],
    ['連続', `${num(streak)}日`],
    ['ギフト', num(totals.gifts)],
    ['コメント', num(totals.comments)],
    ['いいね', num(totals.likes)],
  ];
  return (
    <div class="vw-viewer">
      <dl class="vw-figures vw-viewer-figures">
        {figures.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      <div class="vw-viewer-own">
        <MemoForm viewer={viewer} />
        {topGifts.length > 0 && (
          <section>
            <h3 class="vw-title">よく送るギフト</h3>
            <Gifts gifts={topGifts} />
          </section>
        )}
      </div>
      <section>
        <h3 class="vw-title">出席カレンダー</h3>
        <Calendar viewer={viewer} />
        <ul class="vw-legend">
          <li class="vw-date-auto">来た日（自動の記録）</li>
          <li class="vw-date-manual">手で付けた日</li>
          <li class="vw-date-missed">配信した日（来ていない）</li>
        </ul>
        <p class="vw-notes">
          来ていない日を押すと、手で出席を付けられます。手で付けた日をもう一度押すと取り消します。
          <br />
          自動の記録（本当に来た日）は消せません。
        </p>
      </section>
    </div>
  );
}
