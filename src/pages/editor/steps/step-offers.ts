import { signal } from '@preact/signals';
import type { Step } from '../../../rules/records.ts';
import { boot } from '../boot.ts';
import { captchaOffers } from '../overlay-cards/index.ts';
import { gameArt, gameTileIcon, sendGames } from '../pc-games/index.ts';
import { RBX } from '../roblox/index.ts';
import type { IconName } from '../ui/index.ts';
import { command } from './kinds/command.tsx';
import { loadDraws, offeredDraws } from './kinds/draws.tsx';
import { newGameStep } from './kinds/games.tsx';
import { newRobloxStep } from './kinds/roblox.tsx';
import { goal, multiplier, roulette, win } from './kinds/stream.tsx';
import { switchbot } from './kinds/switchbot.tsx';
import { pavlok } from './kinds/wristband.tsx';

/** What can be added to a rule, as the menu shows it. */
export interface StepOffer {
  id: string;
  label: string;
  /** A second, smaller line. */
  note?: string;
  icon: IconName;
  /** Pictures in place of the icon, the wide one before the square one. */
  wide?: string | undefined;
  square?: string | null;
  /** Null when there is nothing to add; the streamer has been told why. */
  create(): Step | null;
}

/** Several under one picture. */
export interface StepOffers extends Omit<StepOffer, 'create'> {
  /** The names are still to come. */
  isReading: boolean;
  /** `label`: a name that the streamer gave. */
  picks: readonly Pick<StepOffer, 'id' | 'label' | 'create'>[];
}

export interface StepTab {
  name: 'game' | 'real' | 'disturb' | 'gimmick' | 'overlay';
  label: string;
  icon: IconName;
  offers(): readonly (StepOffer | StepOffers)[];
  /** For what the offers are called by. */
  load?(): void;
}

/** A tab for steps of another sort comes with the first of them. */
export const STEP_TABS: readonly StepTab[] = [
  { name: 'game', label: 'ゲーム', icon: 'game', offers: offeredGames },
  {
    name: 'real',
    label: 'リアル',
    icon: 'home',
    offers: () => [
      { id: 'switchbot', label: 'SwitchBot', note: '家電を動かす', icon: 'bulb', create: switchbot.create },
      ...(boot.STUDIO_PAVLOK
        ? [{ id: 'pavlok', label: 'Pavlok', note: '電気ショック', icon: 'bolt' as const, create: pavlok.create }]
        : []),
    ],
  },
  {
    name: 'disturb',
    label: '妨害',
    icon: 'bomb',
    offers: () =>
      captchaOffers().map(({ card, name, note }) => ({
        id: card,
        label: name,
        note,
        icon: 'lock',
        create: () => ({ type: 'captcha', target: 'captcha', ...(card === 'captcha-icon' && { card }) }),
      })),
  },
  {
    name: 'gimmick',
    label: 'ギミック',
    icon: 'trophy',
    offers: () => [
      { id: 'win', label: 'Win の数', note: '勝ち数を足す・引く・そろえる', icon: 'trophy', create: win.create },
      { id: 'goal', label: 'ゴールの数', note: '目標の数を足す・引く・そろえる', icon: 'target', create: goal.create },
      { id: 'multiplier', label: '倍率', note: 'ギフトを2倍などにする', icon: 'close', create: multiplier.create },
    ],
  },
  {
    name: 'overlay',
    label: 'オーバーレイ',
    icon: 'layers',
    offers: () => [
      {
        id: 'roulette',
        label: 'ギフト一覧のルーレット',
        note: 'ギフト一覧の上で光が回って1つ選ぶ',
        icon: 'slot',
        wide: gameArt('step/giftlist'),
        create: roulette.create,
      },
      ...offeredDraws(),
    ],
    load: loadDraws,
  },
];

const MOST_RECENT = 3;
/** The games that were added last, the newest first. */
const recentStepGames = signal<readonly string[]>(['minecraft']);

function offeredGames(): StepOffer[] {
  const minecraft: StepOffer = {
    id: 'minecraft',
    label: 'Minecraft',
    icon: 'hammer',
    square: gameTileIcon('minecraft'),
    create: command.create,
  };
  const others = (boot.STUDIO_GAME_SEND && sendGames.value) || [];
  const robloxGames: StepOffer = {
    id: 'roblox',
    label: 'Roblox',
    icon: 'cube',
    square: gameTileIcon('roblox'),
    create: newRobloxStep,
  };
  const games = [
    minecraft,
    ...(RBX.value.allowed ? [robloxGames] : []),
    ...others.map((game): StepOffer => {
      const { id, name, art } = game;
      return { id, label: name, icon: 'game', wide: art, square: gameTileIcon(id), create: () => newGameStep(game) };
    }),
  ];
  const recent = recentStepGames.value;
  const rankOf = ({ id }: StepOffer) => (recent.includes(id) ? recent.indexOf(id) : MOST_RECENT);
  return games.map((game) => ({ ...game, create: () => noteGame(game) })).sort((a, b) => rankOf(a) - rankOf(b));
}

function noteGame({ id, create }: StepOffer): Step | null {
  recentStepGames.value = [id, ...recentStepGames.value.filter((one) => one !== id)].slice(0, MOST_RECENT);
  return create();
}
