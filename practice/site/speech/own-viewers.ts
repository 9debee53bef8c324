import type { Server } from 'socket.io';

const TALK_MS = 7000;
const TALK = [
  { nickname: 'ゆず', comment: 'こんばんは！' },
  { nickname: 'はやて', comment: 'サイトから見てます' },
  { nickname: 'Robin', comment: '声きこえるよ' },
  { nickname: 'みなと', comment: '次はなにするの？' },
];

/** Who comes to a live that the site holds by itself: they talk, so that a tab has something to read aloud. */
export function letViewersTalk(realtime: Server, isLive: () => boolean): void {
  let said = 0;
  const talk = () => {
    if (!isLive()) return;
    realtime.to('readers').emit('reader:event', { kind: 'comment', event: TALK[said++ % TALK.length] });
  };
  setInterval(talk, TALK_MS).unref();
}
