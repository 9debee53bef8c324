import { type ReadonlySignal, signal } from '@preact/signals';
import { each, listOf, maybe, number, recordOf, shaped, text, yesOrNo } from '../../../../../rules/shape.ts';
import { signInFirst } from '../../../frame/place.ts';
import { ask } from '../../../saving/request.ts';
import { createStore } from '../../../saving/store.ts';

/** The streamers' vote on what is built next. Each has one, and may move it or take it back. */
export interface RequestVote {
  /** The number of the vote that runs. */
  round: number;
  total: number;
  /** The candidate that has this streamer's vote. */
  mine: number | '';
  signedIn: boolean;
  /** Most votes first. */
  items: readonly Candidate[];
  /** Those that have won before. */
  making: readonly { title: string; votes: number }[];
  done: readonly { title: string }[];
}

interface Candidate {
  id: number;
  title: string;
  note?: string;
  votes: number;
}

const VOTE = recordOf<RequestVote>({
  ...each(number, 'round', 'total'),
  mine: { read: number.read, none: '' },
  signedIn: yesOrNo,
  items: listOf(recordOf<Candidate>({ ...each(number, 'id', 'votes'), title: text, note: maybe(text) })),
  making: listOf(recordOf<RequestVote['making'][number]>({ title: text, votes: number })),
  done: listOf(recordOf<RequestVote['done'][number]>({ title: text })),
});

const PATH = '/api/web/request-vote';
const RV_TTL = 60_000;
const FAILED = '投票できませんでした。時間をおいてもう一度お試しください';

const read = createStore<RequestVote>(async () => {
  const answer = await ask('GET', PATH);
  if (!answer.ok) return answer;
  const told = answer.data.ok === true ? voteIn(answer.data) : null;
  return told ? { ...answer, data: told } : { ...answer, ok: false, data: {} };
});
/** Null until they were read: then there is nothing to see. */
export const { value: votes, state: votesState } = read;

const busy = signal(false);
const error = signal('');
export const isVoting: ReadonlySignal<boolean> = busy;
export const voteError: ReadonlySignal<string> = error;

let readAt = Number.NEGATIVE_INFINITY;

/** What was read a minute ago will do. */
export async function rvLoad(): Promise<void> {
  if (votesState.peek().is === 'reading' || busy.peek() || performance.now() - readAt < RV_TTL) return;
  if (await read.read()) readAt = performance.now();
}

/** 0 takes the vote back. */
export async function rvVote(itemId: number): Promise<void> {
  if (busy.peek() || signInFirst('vote')) return;
  if (!votes.peek()?.signedIn) {
    error.value = 'ログインすると投票できます';
    return;
  }
  busy.value = true;
  error.value = '';
  const { data, message } = await ask('POST', PATH, { body: { itemId } });
  // A refusal has one, too, when another vote has begun. Reads that set out before it no longer count.
  const told = voteIn(data);
  if (told) read.set(told);
  // Without a word of it the vote may have been counted all the same.
  const isKnown = told !== null || (await read.read());
  readAt = isKnown ? performance.now() : readAt;
  const isCounted = isKnown && (votes.peek()?.mine || 0) === itemId;
  if (!isCounted) error.value = message || (typeof data.message === 'string' && data.message) || FAILED;
  busy.value = false;
}

function voteIn(data: Readonly<Record<string, unknown>>): RequestVote | null {
  return Array.isArray(data.items) ? shaped(VOTE, data) : null;
}
