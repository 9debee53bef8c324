import type { ComponentChildren } from 'preact';
import { useEffect, useRef, useState } from 'preact/hooks';
import { place } from '../../frame/place.ts';

interface NearBoxProps {
  /** Of what will be in it. */
  width: number;
  height: number;
  children: ComponentChildren;
}

/** Running pages are dear: what is inside begins when it is nearly in sight. Its place is kept from the start. */
export function NearBox({ width, height, children }: NearBoxProps) {
  const box = useRef<HTMLDivElement>(null);
  const [isNear, setNear] = useState(false);
  useEffect(() => {
    // A phone can't afford the previews that have gone out of sight again.
    const isPhone = place.inPhoneApp || matchMedia('(pointer: coarse)').matches;
    const follow = ([seen]: IntersectionObserverEntry[]) => {
      if (!seen || (!seen.isIntersecting && !isPhone)) return;
      setNear(seen.isIntersecting);
      if (!isPhone) observer.disconnect();
    };
    const observer = new IntersectionObserver(follow, { rootMargin: isPhone ? '150px' : '300px' });
    if (box.current) observer.observe(box.current);
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={box} class={`near-box ${width < height ? 'near-upright' : ''}`} style={{ '--ratio': width / height }}>
      {isNear && children}
    </div>
  );
}
