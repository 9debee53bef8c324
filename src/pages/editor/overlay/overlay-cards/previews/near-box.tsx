import type { ComponentChildren } from 'preact';
import { useEffect, useRef, useState } from 'preact/hooks';
import { place } from '../../../frame/place.ts';
import { previewsUnloaded } from './test-mode.ts';

interface NearBoxProps {
  /** The size of what will be in it. */
  width: number;
  height: number;
  children: ComponentChildren;
}

/** Whoever looks into another tab for a moment finds them as they were. */
const STAY_MS = 20_000;

/** Running pages are dear: what is inside begins when it is nearly in sight. Its place is kept from the start. */
export function NearBox({ width, height, children }: NearBoxProps) {
  const box = useRef<HTMLDivElement>(null);
  const [isNear, setNear] = useState(false);
  useEffect(() => {
    // A phone can't afford the previews that have gone out of sight again. Elsewhere they wait for a while.
    const isPhone = place.inPhoneApp || matchMedia('(pointer: coarse)').matches;
    let leaving: ReturnType<typeof setTimeout> | undefined;
    const follow = (entries: IntersectionObserverEntry[]) => {
      clearTimeout(leaving);
      if (entries.at(-1)?.isIntersecting) setNear(true);
      else leaving = setTimeout(() => setNear(false), isPhone ? 0 : STAY_MS);
    };
    const observer = new IntersectionObserver(follow, { rootMargin: isPhone ? '150px' : '300px' });
    if (box.current) observer.observe(box.current);
    return () => {
      clearTimeout(leaving);
      observer.disconnect();
    };
  }, []);
  useEffect(() => {
    if (!isNear) previewsUnloaded();
  }, [isNear]);
  return (
    <div ref={box} class={`near-box ${width < height ? 'near-upright' : ''}`} style={{ '--ratio': width / height }}>
      {isNear && children}
    </div>
  );
}
