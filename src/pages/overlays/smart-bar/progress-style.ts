/**
 * How a value looks that is drawn as a bar. It comes with the script, because the style sheets of other hosts may be
 * older than this kind of value.
 */
const STYLE = `
.value.value-bar { flex: 1 1 0; min-width: 0; height: auto; font-size: 0; line-height: 0; }
.pbar {
  position: relative; display: flex; align-items: center; justify-content: center; overflow: hidden;
  width: 100%; height: calc(var(--bar-h) * 0.347 * var(--font-scale) * var(--fit, 1));
  border-radius: 4px; background: rgba(255, 255, 255, 0.14);
}
.pbar-fill { position: absolute; top: 0; left: 0; width: 0; height: 100%; background: #2ea043; }
.pbar-txt {
  position: relative; color: #fff; text-shadow: 0 1px 2px rgba(0, 0, 0, 0.6); white-space: nowrap;
  font: 900 calc(var(--bar-h) * 0.26 * var(--font-scale) * var(--fit, 1))/1 "M PLUS 1p Black", "M PLUS 1p", sans-serif;
  font-variant-numeric: tabular-nums;
}
.ico-climb { color: #a78bfa; }
`;

export function addProgressStyle(): void {
  const id = 'smartbar-pbar-style';
  if (document.getElementById(id)) return;
  const style = document.createElement('style');
  style.id = id;
  style.textContent = STYLE;
  document.head.append(style);
}
