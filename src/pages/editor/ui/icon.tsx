import { LINES, SHAPES } from './drawings.ts';

export type IconName = keyof typeof LINES | keyof typeof SHAPES;

/** These point along the line of writing, so they turn round with it. */
const TURNING: readonly IconName[] = ['back', 'next', 'previous', 'logout', 'undo', 'redo'];

/** Made once: a page has thousands of them. */
const DRAWINGS: Readonly<Record<IconName, string>> = { ...LINES, ...SHAPES };

interface IconProps {
  name: IconName;
  /** Fills the inside of a line drawing. */
  filled?: boolean;
}

/** Decorative: whoever shows it alone gives the thing around it a name. */
export function Icon({ name, filled = false }: IconProps) {
  const isShape = name in SHAPES;
  const look = [
    isShape ? 'icon-shape' : 'icon-line',
    filled && 'icon-filled',
    TURNING.includes(name) && 'icon-turning',
  ];
  return (
    <svg class={['icon', ...look].filter(Boolean).join(' ')} viewBox="0 0 24 24" aria-hidden="true">
      <path d={DRAWINGS[name]} />
    </svg>
  );
}
