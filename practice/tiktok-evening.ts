/** A lively evening in the practice live, with gifts from many viewers at once. `npm start` offers it. */
import { setTimeout as sleep } from 'node:timers/promises';
import { type PracticeTiktok, STREAMER, startPracticeTiktok, viewerPicture } from './tiktok.ts';
import {
  battleEnd,
  battleScore,
  battleStart,
  canStreak,
  follow,
  give,
  join,
  like,
  type PracticeGift,
  type PracticeViewer,
  say,
  share,
  subscribe,
  type TiktokMessage,
  viewerCount,
} from './tiktok-messages.ts';

const MOMENT_MS = 250;
const MOMENTS_A_MINUTE = 60_000 / MOMENT_MS;
const LIVE_MINUTES = 30;
const BREAK_MS = 20_000;
const RIVAL = '7000000000000000002';

/** Each with the emoji that is its picture. */
export const VIEWERS = `
  🐱ゆうき 🌸はるか 🍙おにぎり侍 🐸ケロ助 🦊きつねうどん 🐼ぱんだ先生 🍓いちごみるく 🚲チャリ通の民 🐧ペン太 🎧深夜ラジオ
  🌙つきみ 🍜麺かため 🦖ガオー 🍀よつば 🧊かき氷 🐝はちみつ 🎣つりびと 🌻ひまわり 🥷しのび 🛸うちゅうじん 🧸くまごろう 🍮ぷりん
  ☕カフェイン 🐢のんびりカメ`
  .trim()
  .split(/\s+/);

export const COMMENTS = `
  こんばんは！ 初見です 草 wwwww がんばれー！ うしろ！うしろ！ ジャンプ その家かっこいい ダイヤ見つけた？ いまのは惜しい ナイス！
  クリーパーきてる おなかすいた 8888 もう一回！ それは罠だってｗ どこから来たの？ 牛さん逃げて 今日も楽しい`
  .trim()
  .split(/\s+/);

/** The live waits while nobody is connected. After its end the streamer takes a short break and goes live again. */
export async function startTiktokEvening(): Promise<PracticeTiktok> {
  const tiktok = await startPracticeTiktok();
  const pause = (ms: number) => sleep(ms, undefined, { ref: false });
  const play = async () => {
    for (;;) {
      for (const messages of evening(tiktok)) {
        do await pause(MOMENT_MS);
        while (tiktok.lines === 0);
        tiktok.send(...messages);
      }
      tiktok.endStream();
      await pause(BREAK_MS);
      tiktok.startStream();
    }
  };
  void play();
  return tiktok;
}

/** What happens in each moment of one live. */
export function* evening(tiktok: PracticeTiktok, random = Math.random): Generator<TiktokMessage[]> {
  const below = (limit: number) => Math.floor(random() * limit);
  const oneOf = <Item>(items: readonly Item[]) => items[below(items.length)] as Item;
  const viewers = viewersOf(tiktok);
  const giftsByPrice = tiktok.gifts.toSorted((a, b) => a.coins - b.coins);
  let streaks = 0;

  function* gift(from: PracticeViewer): Generator<TiktokMessage> {
    const chosen = giftsByPrice[Math.floor(random() ** 3 * giftsByPrice.length)] as PracticeGift;
    if (!canStreak(chosen)) {
      yield give({ from, gift: chosen });
      return;
    }
    const streak = String(++streaks);
    const total = 1 + below(random() < 0.2 ? 50 : 5);
    let count = 0;
    while (count < total) {
      count = Math.min(total, count + 1 + below(3));
      yield give({ from, gift: chosen, streak, count, goesOn: true });
    }
    yield give({ from, gift: chosen, streak, count });
  }

  function* likes(viewer: PracticeViewer): Generator<TiktokMessage> {
    for (let bursts = 1 + below(12); bursts > 0; bursts--) yield like(viewer, 1 + below(15));
  }

  function* battle(): Generator<TiktokMessage> {
    const id = String(7_300_000_000_000_000_000n + BigInt(below(1e9)));
    const ours = viewers.slice(0, 5).map((viewer): [PracticeViewer, number] => [viewer, 0]);
    const theirs = viewers.slice(5, 8).map((viewer): [PracticeViewer, number] => [viewer, 0]);
    yield battleStart(id);
    for (let moment = 0; moment < MOMENTS_A_MINUTE; moment++) {
      oneOf([...ours, ...theirs])[1] += below(100);
      yield battleScore(id, { [STREAMER.id]: ours, [RIVAL]: theirs });
    }
    yield battleEnd(id);
  }

  /** How often a moment brings it, and what it is. */
  const happenings: [chance: number, begin: (viewer: PracticeViewer) => Iterable<TiktokMessage>][] = [
    [0.3, (viewer) => [say(viewer, oneOf(COMMENTS))]],
    [0.1, likes],
    [0.03, gift],
    [0.08, (viewer) => [join(viewer)]],
    [0.012, (viewer) => [follow(viewer)]],
    [0.006, (viewer) => [share(viewer)]],
    [0.001, (viewer) => [subscribe(viewer)]],
  ];
  const underWay = new Set<Iterator<TiktokMessage>>();

  for (let moment = 0; moment < LIVE_MINUTES * MOMENTS_A_MINUTE; moment++) {
    for (const [chance, begin] of happenings) {
      if (random() < chance) underWay.add(begin(oneOf(viewers))[Symbol.iterator]());
    }
    if (moment % (5 * MOMENTS_A_MINUTE) === 2 * MOMENTS_A_MINUTE) underWay.add(battle());

    const messages = moment % 40 === 0 ? [viewerCount(200 + below(100))] : [];
    for (const happening of underWay) {
      const { done, value } = happening.next();
      if (done) underWay.delete(happening);
      else messages.push(value);
    }
    yield messages;
  }
}

function viewersOf(tiktok: PracticeTiktok): PracticeViewer[] {
  return VIEWERS.map((viewer, index) => {
    const [emoji = ''] = viewer;
    return {
      id: String(7_100_000_000_000_000_001n + BigInt(index)),
      handle: `viewer${index + 1}`,
      nickname: viewer.slice(emoji.length),
      picture: viewerPicture(emoji, tiktok),
      follows: index % 3 === 0,
      gifterLevel: index % 4 === 0 ? index + 1 : 0,
    };
  });
}
