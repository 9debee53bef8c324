/** How a gift list is laid out on the game's upright screen, in small. */
const box = (x: number, y: number, width: number, height: number, fill = 'currentcolor') => (
  <rect key={`${x}/${y}`} x={x} y={y} width={width} height={height} rx="1.5" fill={fill} />
);

const MODES = new Map([
  ['col', [8, 14, 20, 26].map((y) => box(5, y, 12, 4))],
  ['grid', [...[4, 11, 18].map((x) => box(x, 21, 5, 5)), box(4, 28, 5, 5), box(11, 28, 5, 5), box(18, 28, 5, 5)]],
  ['splitLR', [10, 17].flatMap((y) => [box(4, y, 8, 5, 'var(--green)'), box(18, y, 8, 5, 'var(--red)')])],
  ['lanes', [box(4, 24, 22, 4, 'var(--green)'), box(4, 30, 22, 4, 'var(--red)')]],
]);

export function ModePicture({ mode }: { mode: string }) {
  const drawing = MODES.get(mode);
  if (!drawing) return null;
  return (
    <svg viewBox="0 0 30 38" aria-hidden="true">
      <rect x="1" y="1" width="28" height="36" rx="4" fill="none" stroke="currentcolor" stroke-width="1.5" />
      {drawing}
    </svg>
  );
}
