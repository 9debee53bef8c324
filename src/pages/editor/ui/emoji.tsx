/** Emoji in texts, drawn as the page's own icons, so that they look the same whatever fonts the machine has. */
import { LINES, SHAPES } from './drawings.ts';
import { Icon } from './icon.tsx';

type LineName = keyof typeof LINES;

/** The emoji that stand for each drawing. */
const EMOJI: Partial<Record<LineName, string>> = {
  play: '▶',
  stop: '⏹',
  pause: '⏸',
  warn: '⚠',
  check: '✔',
  ok: '✅',
  timer: '⏱',
  hourglass: '⏳',
  download: '⬇',
  box: '📦🧱',
  gear: '⚙',
  speaker: '🗣🔊📢',
  user: '👤',
  users: '👥',
  door: '🚪',
  eye: '👀',
  sparkles: '✨🎊🎆💥☄🎉',
  star: '⭐🌟',
  bag: '🛍',
  vote: '🗳',
  phone: '📱',
  folder: '📁',
  bolt: '⚡',
  hammer: '⛏🔨',
  game: '🎮👾',
  photo: '🖼',
  desktop: '💻🖥',
  bell: '🔔',
  bellOff: '🔕',
  gift: '🎁',
  heart: '❤💗💜',
  mail: '💌',
  comment: '💬',
  face: '😂',
  trophy: '🏆',
  medal: '🏅',
  crown: '👑',
  target: '🎯',
  lock: '🔒',
  dice: '🎲',
  balloon: '🎈',
  calendar: '📅',
  hash: '🔢',
  jar: '🫙',
  flask: '🧪',
  dot: '🟢',
  truck: '🚚',
  bulb: '💡',
  sword: '⚔',
  cake: '🎂',
  fire: '🔥',
  tv: '📺',
  news: '📰📜',
  flower: '🌸🌷💮🌹',
  leaf: '🌱🎋',
  tree: '🎄',
  moon: '🌙',
  cloud: '🌧🌨🌫',
  umbrella: '☂',
  music: '🎵',
  film: '🎬',
  fish: '🐠',
  paw: '🐷🐛🐍🐇🧸',
  plane: '🛫',
  map: '🗾',
  card: '🪪🎴',
  chair: '🪑',
  drop: '🩸',
  egg: '🥚',
  wheel: '🎡🛞',
  slot: '🎰',
  signal: '🚥',
  beer: '🍺',
  clock: '🕐',
  shrine: '⛩',
  fountain: '⛲',
  coral: '🪸',
  sushi: '🍣',
  plate: '🍽',
  flag: '🏁',
  up: '⬆',
  tools: '🔧',
};
const DRAWINGS = new Map(
  Object.entries(EMOJI).flatMap(([name, emoji]) => Array.from(emoji, (one) => [one, name as LineName] as const)),
);

/**
 * One emoji, the mark behind it that asks for its coloured form, and one space, whose place the icon's own gap takes. Of
 * the first group the texts use many as plain characters (✓ ✕ ※), the stars ★ ☆ always.
 */
const SYMBOL = '[\\u2600-\\u2604\\u2607-\\u27bf\\u2b06\\u2b07\\u2b50\\u23e9-\\u23fa\\u25b6]';
const PICTURE = '[\\u{1f000}-\\u{1fbff}]';
const PATTERN = new RegExp(`(?:(${SYMBOL})|(${PICTURE}))\\ufe0f?[ \\u00a0]?`, 'gu');

/** The text in pieces, its emoji as names of drawings. */
export function splitEmoji(text: string): (string | { icon: LineName })[] {
  const pieces: (string | { icon: LineName })[] = [];
  let end = 0;
  for (const found of text.matchAll(PATTERN)) {
    const [stretch, symbol, picture] = found;
    const icon = DRAWINGS.get(symbol ?? picture ?? '') ?? (picture ? 'sparkles' : undefined);
    if (!icon) continue;
    if (found.index > end) pieces.push(text.slice(end, found.index));
    pieces.push({ icon });
    end = found.index + stretch.length;
  }
  if (end < text.length) pieces.push(text.slice(end));
  return pieces;
}

export function EmojiText({ text }: { text: string }) {
  return splitEmoji(text).map((piece, index) =>
    typeof piece === 'string' ? (
      piece
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text have no other.
      <span key={index} class="icon-in-text">
        <Icon name={piece.icon} />
      </span>
    ),
  );
}

const TRIGGERS: Record<string, { look: string; drawing: string; isLine?: boolean }> = {
  gift: { look: 'ticon-gift', drawing: LINES.gift, isLine: true },
  like: { look: 'ticon-like', drawing: SHAPES.liked },
  follow: { look: 'ticon-follow', drawing: LINES.follow, isLine: true },
  chat: { look: 'ticon-chat', drawing: LINES.comment, isLine: true },
  custom: { look: 'ticon-custom', drawing: SHAPES.starred },
};

interface TriggerIconProps {
  kind: string;
  /** It stands in place of a picture: then a kind without an icon gets the one of "custom", else none. */
  isPicture?: boolean;
}

/** What sets a rule off. As large as the text around it. */
export function TriggerIcon({ kind, isPicture = false }: TriggerIconProps) {
  if (kind === 'subscribe') return <SubscribeIcon />;
  const trigger = (Object.hasOwn(TRIGGERS, kind) && TRIGGERS[kind]) || (isPicture && TRIGGERS.custom);
  if (!trigger) return null;
  return (
    <svg
      class={`icon ticon ${trigger.look} ${trigger.isLine ? 'icon-line' : 'icon-shape'}`}
      viewBox="0 0 24 24"
      aria-hidden="true"
    >
      <path d={trigger.drawing} />
    </svg>
  );
}

/** A badge in colours of its own, so that nobody takes it for the star of "custom". */
function SubscribeIcon() {
  return (
    <svg class="icon ticon" viewBox="0 0 24 24" aria-hidden="true">
      <rect x="1" y="6" width="22" height="12" rx="3" fill="#f5c02e" />
      <path d="M4 6h16a3 3 0 0 1 3 3h-22a3 3 0 0 1 3 -3" fill="#ffe28a" />
      <path d="M1 15h22a3 3 0 0 1 -3 3h-16a3 3 0 0 1 -3 -3" fill="#d2920f" />
      <path
        d="M8.2 10.3a1.6 1.2 0 0 0 -1.5 -.8c-1 0 -1.6 .5 -1.6 1.2c0 1.7 3.2 .9 3.2 2.6c0 .7 -.7 1.2 -1.7 1.2a1.8 1.2 0 0 1 -1.7 -.9 M10.6 9.5v3.2a1.6 1.8 0 0 0 3.2 0v-3.2 M16.2 9.5v5h1.7a1.35 1.35 0 0 0 0 -2.7h-1.7h1.4a1.15 1.15 0 0 0 0 -2.3z"
        fill="none"
        stroke="#3a2503"
        stroke-width="1.5"
        stroke-linejoin="round"
      />
      <path d="M4 2.5l.8 2.2l2.2 .8l-2.2 .8l-.8 2.2l-.8 -2.2l-2.2 -.8l2.2 -.8z" fill="#fff" />
    </svg>
  );
}
