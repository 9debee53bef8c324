import { useLayoutEffect, useRef } from 'preact/hooks';

/** The header's words are long in some languages. Those with a picture beside them go where that saves it a second line. */
export function useOneLine<Box extends HTMLElement>() {
  const line = useRef<Box>(null);
  useLayoutEffect(() => {
    const { current: box } = line;
    if (!box) return;
    const parts = Array.from(box.children, (part) => part as HTMLElement);
    const isOneLine = () => new Set(parts.map((part) => part.offsetTop)).size === 1;
    const fit = () => {
      box.classList.remove('frame-tight');
      if (isOneLine()) return;
      box.classList.add('frame-tight');
      if (!isOneLine()) box.classList.remove('frame-tight');
    };
    const observer = new ResizeObserver(fit);
    for (const one of [box, ...parts]) observer.observe(one);
    return () => observer.disconnect();
  }, []);
  return line;
}
