import { signal } from '@preact/signals';
import type { Step } from '../../../../rules/records.ts';
import { boot } from '../../boot.ts';
import { gameArt, gameTileIcon, sendGames } from '../../devices/pc-games/index.ts';
import { RBX } from '../../devices/roblox/index.ts';
import { captchaOffers } from '../../overlay/overlay-cards/index.ts';
import type { IconName } from '../../ui/index.ts';
import { newCommand } from './kinds/command.tsx';
import { loadDraws, offeredDraws } from './kinds/draws.tsx';
import { newGameStep } from './kinds/games.tsx';
import { newRobloxStep } from './kinds/roblox.tsx';
import type { StepKind, StepOffer, StepOffers, StepTabName } from './step-kind.ts';
import { COMMANDS_FOR, STEP_KINDS } from './step-kinds.ts';

export interface StepTab {
  name: StepTabName;
  label: string;
  icon: IconName;
  offers(): readonly (StepOffer | StepOffers)[];
  /** For what the offers are called by. */
  load?(): void;
}

/** A tab for steps of another sort comes with the first of them. */
export const STEP_TABS: readonly StepTab[] = [
  { name: 'game', label: 'ゲーム', icon: 'game', offers: offeredGames },
  { name: 'real', label: 'リアル', icon: 'home', offers: () => offeredKinds('real') },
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
  { name: 'gimmick', label: 'ギミック', icon: 'trophy', offers: () => offeredKinds('gimmick') },
  {
    name: 'overlay',
    label: 'オーバーレイ',
    icon: 'layers',
    offers: () => [...offeredKinds('overlay'), ...offeredDraws()],
    load: loadDraws,
  },
];

/** Kinds that need no list from elsewhere. */
function offeredKinds(tab: StepTabName): StepOffer[] {
  return Object.entries<StepKind>({ ...COMMANDS_FOR, ...STEP_KINDS }).flatMap(([id, { offer }]) => {
    if (offer?.tab !== tab || offer.isOffered?.() === false) return [];
    return { id, ...offer, wide: offer.art && gameArt(offer.art) };
  });
}

const MOST_RECENT = 3;
/** The games that were added last, the newest first. */
const recentStepGames = signal<readonly string[]>(['minecraft']);

function offeredGames(): StepOffer[] {
  const minecraft: StepOffer = {
    id: 'minecraft',
    label: 'Minecraft',
    icon: 'hammer',
    square: gameTileIcon('minecraft'),
    create: newCommand,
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
