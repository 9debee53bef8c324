import { LINES, SHAPES } from './drawings.ts';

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
