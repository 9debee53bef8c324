import { Button, Icon } from '../../../ui/index.ts';
import type { RequestVote } from './votes.ts';

interface VoteCardProps {
  vote: RequestVote;
  /** One is being sent. */
  isVoting: boolean;
  error: string;
  /** 0 takes the vote back. */
  onVote(itemId: number): unknown;
  /** To say what is missing. */
  onRequest(): unknown;
}

/** What is built next, as the streamers want it. */
export function VoteCard({ vote, isVoting, error, onVote, onRequest }: VoteCardProps) {
  const { round, total, mine, signedIn, items, making, done } = vote;
  const most = Math.max(1, items[0]?.votes ?? 0);
  return (
    <section class="vote">
      <header class="vote-head">
        <Icon name="crown" />
        <h2>{items.length > 0 ? `リクエスト投票 第${round || 1}回` : 'リクエスト投票'}</h2>
        {items.length > 0 && <span>{`合計 ${total || 0} 票`}</span>}
      </header>
      {done.map(({ title }) => (
        <p key={title} class="vote-winner">
          <Icon name="check" />
          <strong>{title}</strong>
          <span>リクエストの1位・できました</span>
        </p>
      ))}
      {making.map(({ title, votes }) => (
        <p key={title} class="vote-winner">
          <Icon name="hammer" />
          <strong>{title}</strong>
          <span>{votes > 0 ? `${votes}票で1位・いま作っています` : 'いま作っています'}</span>
        </p>
      ))}
      <ol class="vote-items">
        {items.map(({ id, title, note, votes }, place) => (
          <li key={id} class={place === 0 && votes > 0 ? 'vote-first' : undefined}>
            <span class="vote-place">{place + 1}</span>
            <span class="vote-title">
              <strong>{title}</strong>
              {note && <span>{note}</span>}
            </span>
            <Button
              dense
              kind={id === mine ? 'quiet' : 'normal'}
              icon={id === mine ? 'check' : undefined}
              disabled={isVoting}
              onPress={() => onVote(id === mine ? 0 : id)}
            >
              {id === mine ? '投票済み' : mine ? 'これに変える' : '投票する'}
            </Button>
            <span class="vote-bar">
              <progress value={votes} max={most} aria-hidden="true" />
              <span>{`${votes}票`}</span>
            </span>
          </li>
        ))}
      </ol>
      {items.length === 0 && (
        <p>
          {making.length > 0 ? '次の候補をいま選んでいます。' : 'まだ候補がありません。'}
          <br />
          ほしい機能をリクエストしてください。
        </p>
      )}
      {error && (
        <p class="vote-error" role="alert">
          {error}
        </p>
      )}
      <footer class="vote-foot">
        <p>
          {items.length === 0
            ? '運営が選んだリクエストが、ここの候補になります'
            : signedIn
              ? '1人1票・何度でも入れ替えできます・1位を作ります'
              : 'ログインすると投票できます（1人1票）・1位を作ります'}
        </p>
        <Button dense kind="quiet" onPress={onRequest}>
          リクエストを送る →
        </Button>
      </footer>
    </section>
  );
}
