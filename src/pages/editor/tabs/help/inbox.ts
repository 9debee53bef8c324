import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { place } from '../../frame/place.ts';
import { tell } from '../../saving/request.ts';
import { pcToast } from '../../ui/index.ts';
import {
  isUnanswerable,
  MSG_HIDE_AGENCY,
  readSiteInbox,
  readThread,
  type SiteInbox,
  takeAccess,
} from './chat-service.ts';
import { chatRow, type InboxMessage, inOrder, siteRow } from './conversation.ts';
import { noteSeenByGuest, seenByGuest, twVisitor } from './visitor.ts';

/** The streamer's conversation with the operators, as it was last read. */
export interface Inbox {
  list: readonly InboxMessage[];
  /** Also what the chat service has was read once, if there is one. */
  isWhole: boolean;
  unread: number;
  signedIn: boolean;
  /** The streamer wants no notices of their agency. */
  optout: boolean;
}

const MSG_POLL_MS = 300_000;

const state = signal<Inbox | null>(null);
/** Null until it has been read. */
export const inbox: ReadonlySignal<Inbox | null> = state;
export const unread = computed(() => state.value?.unread ?? 0);

/** While the conversation is shown: the message with which the news begin. */
const firstNew = signal('');
export const newFrom: ReadonlySignal<string> = firstNew;
let isShown = false;

let asked = 0;
let drawn = 0;

export function followInbox(): void {
  const look = () => {
    // Nobody writes to a guest who hasn't written first.
    const isWaiting = !state.peek() || !place.isGuest || twVisitor();
    if (document.visibilityState === 'visible' && isWaiting) void msgLoad();
  };
  look();
  setInterval(look, MSG_POLL_MS);
  document.addEventListener('visibilitychange', look);
}

/** What is shown counts as read. */
export function showInbox(shown: boolean): void {
  isShown = shown;
  if (shown) void msgLoad();
  else firstNew.value = '';
}

export async function msgLoad(): Promise<void> {
  if (state.peek() && isUnanswerable()) return;
  const mine = ++asked;
  const answer = await readSiteInbox();
  if (!answer.ok || mine < drawn) return;
  const access = takeAccess(answer.data);
  const thread = access && (await readThread(access));
  // What was asked for later may be here already.
  if (mine < drawn) return;
  drawn = mine;

  const { messages = [], unread: siteUnread = 0, signedIn = false, optout = false } = answer.data;
  // One silent moment of the service doesn't take back what the operators have written.
  const former = access ? (state.value?.list.filter(({ src }) => src === 'chat') ?? []) : [];
  const seen = Math.max(access?.seen ?? 0, signedIn ? 0 : seenByGuest());
  const chat = thread?.map((message) => chatRow(message, seen)) ?? former;
  const read: Inbox = {
    list: inOrder([...messages.map(siteRow), ...chat]),
    isWhole: !access || thread !== null || state.value?.isWhole === true,
    unread: siteUnread + chat.filter((message) => !message.read).length,
    signedIn,
    optout: isSavingOptout.value ? (state.value?.optout ?? optout) : optout,
  };
  if (isShown && read.unread > 0) await markRead(read, thread !== null);
  else state.value = read;
}

/** Only what was just read: without the thread, the operators' answers in it keep their marks. */
async function markRead(read: Inbox, hasThread: boolean) {
  const isMarked = ({ src }: InboxMessage) => src === 'site' || hasThread;
  const highest = (src: InboxMessage['src']) =>
    Math.max(0, ...read.list.filter((one) => one.src === src && (src === 'site' || !one.isOwn)).map(({ id }) => id));
  const list = read.list.map((message) => (isMarked(message) ? { ...message, read: true } : message));
  const marked = { ...read, list, unread: list.filter((message) => !message.read).length };
  batch(() => {
    firstNew.value ||= read.list.find((message) => !message.read && !message.isOwn)?.key ?? '';
    state.value = marked;
  });
  if (!read.signedIn) return noteSeenByGuest(highest('chat'));
  const body = {
    store: MSG_HIDE_AGENCY() ? 1 : 0,
    upTo: highest('site'),
    murlaneSeen: hasThread ? highest('chat') : 0,
  };
  const { ok } = await tell('POST', '/api/web/messages/read', { body });
  if (!ok && state.value === marked) state.value = { ...marked, unread: read.unread };
}

let firstRead: Promise<void> | null = null;

/** Completes when it is known, as far as it can be, whether there is a chat service. */
export function msgEnsure(): Promise<void> {
  if (state.value) return Promise.resolve();
  firstRead ??= readSiteInbox()
    .then((answer) => {
      if (answer.ok && !state.value) takeAccess(answer.data as SiteInbox);
    })
    .finally(() => {
      firstRead = null;
    });
  return firstRead;
}

export const isSavingOptout = signal(false);

export async function msgToggleOptout(optout: boolean): Promise<void> {
  const show = (shown: boolean) => {
    if (state.value) state.value = { ...state.value, optout: shown };
  };
  isSavingOptout.value = true;
  show(optout);
  const { ok } = await tell('POST', '/api/web/messages/optout', { body: { optout } });
  isSavingOptout.value = false;
  if (ok) return;
  show(!optout);
  pcToast('保存できませんでした（通信エラー）');
}
