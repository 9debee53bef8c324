import type { ComponentChildren } from 'preact';
import { useEffect, useRef, useState } from 'preact/hooks';

interface NearBoxProps {
  /** Of what will be in it. */
  width: number;
  height: number;
  children: ComponentChildren;
}

/** A phone can't afford the previews that have gone out of sight again. */
const IS_PHONE = matchMedia('(pointer: coarse)').matches;
const MARGIN = IS_PHONE ? '150px' : '300px';

/** Running pages are dear: what is inside begins when it is nearly in sight. Its place is kept from the start. */
export function NearBox({ width, height, children }: NearBoxProps) {
  const place = useRef<HTMLDivElement>(null);
  const [isNear, setNear] = useState(false);
  useEffect(() => {
    const follow = ([seen]: IntersectionObserverEntry[]) => {
      if (!seen || (!seen.isIntersecting && !IS_PHONE)) return;
      setNear(seen.isIntersecting);
      if (!IS_PHONE) observer.disconnect();
    };
    const observer = new IntersectionObserver(follow, { rootMargin: MARGIN });
    if (place.current) observer.observe(place.current);
    return () => observer.disconnect();
  }, []);
  return (
    <div
      ref={place}
      class={`near-box ${width < height ? 'near-upright' : ''}`}
      style={{ aspectRatio: `${width} / ${height}` }}
    >
      {isNear && children}
    </div>
  );
}
