import { EventEmitter } from 'node:events';
import { errorText } from '../../common/error-text.ts';
import type { FlatEvent } from '../../rules/live/flat-event.ts';
import type { LiveConnection } from './live-connection.ts';
import type { LiveEvent, ReaderCallbacks, ReaderHandle } from './live-reader.ts';

export interface ReaderConnection extends LiveConnection {
  /** Hands over what a viewer did, whether or not the reader has seen it. */
  pass(event: LiveEvent): void;
}

type EndEvent = 'streamEnd' | 'disconnected';

/** Gives a reader the face of a `LiveConnection`. `name` is for the console. */
export function connectionOver(
  name: string,
  createReader: (callbacks: ReaderCallbacks) => ReaderHandle,
): ReaderConnection {
  const events = new EventEmitter();
  /** Null: not known yet. */
  let isLive: boolean | null = null;
  /** It was over before `connect` had resolved, so that nobody listened yet. */
  let endedEarly: EndEvent | undefined;

  /** A listener that fails costs neither the others nor the reader anything. */
  function emit(event: string, value: unknown) {
    for (const listener of events.listeners(event)) {
      try {
        listener(value);
      } catch (error) {
        console.error(`[${name}] 受け手で例外:`, errorText(error));
      }
    }
  }
  function end(event: EndEvent) {
    if (isLive === null) endedEarly = event;
    else emit(event, {});
    isLive = false;
  }

  const reader = createReader({
    onEvent: (event) => connection.pass(event),
    onHeard: () => emit('heard', {}),
    onReopened: () => emit('reopened', {}),
    onStreamEnd: () => end('streamEnd'),
    onDisconnected: () => end('disconnected'),
    onError: (error) => emit('error', error),
  });
  const connection: ReaderConnection = {
    on: (event, listener) => events.on(event, listener),
    fetchIsLive: async () => isLive,
    async connect() {
      await reader.connect();
      // Unless it is over already.
      isLive ??= true;
      if (endedEarly) setImmediate(emit, endedEarly, {});
    },
    async disconnect() {
      isLive = false;
      reader.disconnect();
    },
    pass(event) {
      const { name, data } = toAppEvent(event);
      emit(name, data);
    },
  };
  return connection;
}

/** The name under which a connection emits what a viewer did, and the record for `v3ToFlat`. */
export function toAppEvent(event: LiveEvent): { name: string; data: FlatEvent } {
  const { id, handle, nickname, avatarUrl } = event.who;
  const viewer = { userId: id, uniqueId: handle, nickname: nickname || handle, profilePictureUrl: avatarUrl };
  switch (event.kind) {
    case 'comment':
      return { name: 'chat', data: { ...viewer, comment: event.text } };
    case 'like':
      return { name: 'like', data: { ...viewer, likeCount: event.count } };
    case 'follow':
      return { name: 'follow', data: viewer };
    case 'subscribe':
      return { name: 'subscribe', data: { ...viewer, subCount: Math.max(1, event.count) } };
    case 'gift': {
      const { amountNote = '', scColorArgb = 0, currency = '', amountText = '' } = event;
      const gift = {
        giftName: event.giftName,
        giftId: event.giftId || null,
        // Complete: only TikTok has streaks.
        giftType: 2,
        repeatEnd: true,
        groupId: '',
        repeatCount: event.count || 1,
        diamondCount: event.giftDiamond,
        giftPictureUrl: event.giftImg,
      };
      return { name: 'gift', data: { ...viewer, ...gift, amountNote, scColorArgb, currency, amountText } };
    }
  }
}
