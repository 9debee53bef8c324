/**
 * What a game for several players and this page tell each other. The game runs at another origin: a ticket, which lets in
 * whoever has it, goes only to a window that this page has opened for the game, and only while the game itself is in it.
 */
export interface GameWindow {
  window: Pick<Window, 'closed' | 'postMessage'>;
  game: string;
  /** Where the game runs. */
  origin: string;
  /** It shows its gift list as it was set up for the computer. */
  onPc: boolean;
  /** Which gift list it has, by the order in which they were asked for. Null: it has never wanted one. */
  giftList: number | null;
  /** What it has asked for and will get. */
  wishes: Set<Wish>;
}

const WISHES = { 'qvr:ticket-request': 'ticket', 'qvr:gift-list-request': 'gift list' } as const;
type Wish = (typeof WISHES)[keyof typeof WISHES];

export interface GameRequest {
  from: GameWindow;
  wish: Wish;
}

/** Null for everybody who gets no answer, not even a refusal. */
export function requestIn(
  { source, origin, data }: Pick<MessageEvent, 'source' | 'origin' | 'data'>,
  windows: readonly GameWindow[],
): GameRequest | null {
  const { type, game } = Object(data);
  const from = windows.find((one) => one.window === source && one.origin === origin && one.game === String(game));
  return from && Object.hasOwn(WISHES, type) ? { from, wish: WISHES[type as keyof typeof WISHES] } : null;
}

/** Answers overtake each other: an older gift list never takes the place of a newer one. */
export function isNewer({ giftList }: GameWindow, asked: number): boolean {
  return giftList !== null && asked > giftList;
}

/** Whether a gift may do something else in a game after this page has changed what lies at the path. */
export function changesGifts(path: string): boolean {
  return /^\/api\/web\/(actions\b|sets\/[^/]+\/active$|games\/(?!.*\/ticket$))/.test(path);
}
