import { useLayoutEffect, useRef } from 'preact/hooks';

/** For a box that sticks: its height as a CSS value of the page, from which what stands below it takes its place. */
export function useHeightAs<Box extends HTMLElement>(name: `--${string}`) {
  const box = useRef<Box>(null);
  useLayoutEffect(() => {
    const { current } = box;
    if (!current) return;
    const { style } = document.documentElement;
    const observer = new ResizeObserver(() => {
      // It has none in a hidden tab, and the same as before when the tab is back.
      if (current.offsetHeight) style.setProperty(name, `${current.offsetHeight}px`);
    });
    observer.observe(current, { box: 'border-box' });
    return () => {
      observer.disconnect();
      style.removeProperty(name);
    };
  }, [name]);
  return box;
}
