/** A few viewers in the practice lives on YouTube, Kick and Twitch. They wait while nobody is connected. */
import { GIFTS } from '../src/server/platforms/kick/gifts.ts';
import { picturePath, YOUTUBE_GIFTS } from './gifts.ts';
import * as kick from './kick.ts';
import { COMMENTS } from './tiktok-evening.ts';
import * as twitch from './twitch.ts';
import { type PracticeYoutube, startPracticeYoutube } from './youtube.ts';
import * as youtube from './youtube-items.ts';

const MOMENT_MS = 1000;
// Nobody is on two sites: in the rankings it would look like a viewer who is counted twice.
const ON_YOUTUBE = ['Yuki_77', 'PenguinTaro', 'midnightFM', 'しおさい', 'tabi_neko'];
const ON_KICK = ['harupon', 'katame', 'gaooo', 'yoru_no_tami'];
const ON_TWITCH = ['onigiri_samurai', 'tsukimi', 'RetroMaru', 'nagareboshi'];

export async function startYoutubeEvening(): Promise<PracticeYoutube> {
  const live = await startPracticeYoutube();
  const viewers = ON_YOUTUBE.map((name, index) => ({ id: `UC-viewer${index}`, name }));
  const gifts = YOUTUBE_GIFTS.map((gift) => ({ ...gift, picture: live.url + picturePath(gift.picture) }));
  play(live, [
    [0.4, () => live.send(youtube.say(oneOf(viewers), oneOf(COMMENTS)))],
    [0.1, () => live.send(youtube.give(oneOf(viewers), oneOf(gifts), oneOf([1, 1, 3])))],
    [0.05, () => live.send(youtube.superChat(oneOf(viewers), oneOf(['￥500', '$5.00', '€20.00']), oneOf(COMMENTS)))],
    [0.01, () => live.send(youtube.becomeMember(oneOf(viewers)))],
    [0.01, () => live.send(youtube.giveMemberships(oneOf(viewers), 5))],
    [0.5, () => (live.likes += 3)],
  ]);
  return live;
}

export async function startKickEvening(): Promise<kick.PracticeKick> {
  const live = await kick.startPracticeKick();
  const viewers = ON_KICK.map((name, index) => ({ id: 100 + index, name }));
  play(live, [
    [0.4, () => live.send(kick.say(oneOf(viewers), oneOf(COMMENTS)))],
    [0.1, () => live.send(kick.give(oneOf(viewers), oneOf(GIFTS.slice(0, 6))))],
    [0.01, () => live.send(...kick.subscribe(oneOf(viewers)))],
    [0.01, () => live.send(...kick.giveSubscriptions(oneOf(viewers), 5))],
  ]);
  return live;
}

export async function startTwitchEvening(): Promise<twitch.PracticeTwitch> {
  const live = await twitch.startPracticeTwitch();
  const viewers = ON_TWITCH.map((name, index) => ({ id: String(200 + index), login: name.toLowerCase(), name }));
  play(live, [
    [0.4, () => live.send(twitch.say(oneOf(viewers), oneOf(COMMENTS)))],
    [0.1, () => live.send(twitch.cheer(oneOf(viewers), oneOf([1, 10, 50, 100, 300, 1000]), oneOf(COMMENTS)))],
    [0.02, () => live.send(twitch.notice(oneOf(viewers), 'resub', { 'msg-param-cumulative-months': 3 }))],
  ]);
  return live;
}

/** Each happening with its chance in every moment. */
function play(live: { readonly lines: number }, happenings: [chance: number, happen: () => void][]) {
  setInterval(() => {
    if (live.lines === 0) return;
    for (const [chance, happen] of happenings) if (Math.random() < chance) happen();
  }, MOMENT_MS).unref();
}

function oneOf<Item>(items: readonly Item[]): Item {
  return items[Math.floor(Math.random() * items.length)] as Item;
}
