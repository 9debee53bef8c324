import { colorOr } from '../../../../../rules/values.ts';
import { NO_COLOUR } from './chances.ts';
import type { DrawItem } from './templates.ts';

const CENTRE = 110;
const LIGHTS = 16;
const MOST_LETTERS = 7;

/** The wheel as it hangs on stream, at rest. */
export function WheelPicture({ items }: { items: readonly DrawItem[] }) {
  return (
    <svg class="draw-wheel" viewBox="0 0 220 230" width="230" height="240" aria-hidden="true" data-no-i18n>
      <circle cx={CENTRE} cy={CENTRE} r="108" fill="#c99a2e" />
      {items.map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a drawing.
        <g key={index}>
          <path d={slice(index, items.length)} fill={colorOr(item.c, NO_COLOUR)} stroke="#00000033" />
          <text
            x={CENTRE + 58}
            y={CENTRE + 4}
            transform={`rotate(${(((index + 0.5) / items.length) * 360 - 90).toFixed(1)} ${CENTRE} ${CENTRE})`}
          >
            {shortened(item.t)}
          </text>
        </g>
      ))}
      {Array.from({ length: LIGHTS }, (_, index) => {
        const [x, y] = pointAt(104, 0.25 + index / LIGHTS);
        // biome-ignore lint/suspicious/noArrayIndexKey: a drawing.
        return <circle key={index} cx={x} cy={y} r="2.5" fill="#fff4c8" />;
      })}
      <circle cx={CENTRE} cy={CENTRE} r="22" fill="#2f6f62" stroke="#c99a2e" stroke-width="4" />
      <path d="M99 0H121L110 22Z" fill="#d8344e" stroke="#fff" stroke-width="2" />
    </svg>
  );
}

/** `turn`: clockwise from the top, 1 for the whole way round. */
function pointAt(radius: number, turn: number): [x: string, y: string] {
  const angle = turn * 2 * Math.PI;
  return [(CENTRE + radius * Math.sin(angle)).toFixed(1), (CENTRE - radius * Math.cos(angle)).toFixed(1)];
}

function slice(index: number, count: number): string {
  const from = pointAt(100, index / count).join(' ');
  const to = pointAt(100, (index + 1) / count).join(' ');
  return `M${CENTRE} ${CENTRE}L${from}A100 100 0 ${count === 1 ? 1 : 0} 1 ${to}Z`;
}

function shortened(text: string): string {
  return text.length > MOST_LETTERS ? `${text.slice(0, MOST_LETTERS - 1)}…` : text;
}
