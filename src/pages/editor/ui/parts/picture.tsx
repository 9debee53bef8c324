import type { ComponentChildren } from 'preact';
import { useEffect, useState } from 'preact/hooks';

interface PictureProps {
  address: string | null | undefined;
  look?: string;
  /** What stands there without a picture, also when it doesn't load: perhaps another one. */
  children?: ComponentChildren;
}

/** Never a broken one. Whoever shows it says in words what it is. */
export function Picture({ address, look, children }: PictureProps) {
  const [isBroken, noteBroken] = useBroken(address);
  if (!address || isBroken) return children;
  return (
    <img
      class={look}
      src={address}
      alt=""
      loading="lazy"
      // Other sites have no business with where their pictures are seen.
      referrerpolicy="no-referrer"
      draggable={false}
      onError={noteBroken}
    />
  );
}

/** Whether a picture couldn't be loaded, and what is to be called then. It comes by itself when the line is back. */
export function useBroken(address: string | null | undefined): [isBroken: boolean, noteBroken: () => void] {
  const [broken, setBroken] = useState<string | null>(null);
  const isBroken = Boolean(address) && address === broken;
  useEffect(() => {
    if (!address || !isBroken) return;
    // Out of sight, or one that is gone for good would flicker each time.
    const picture = new Image();
    picture.referrerPolicy = 'no-referrer';
    picture.onload = () => setBroken(null);
    const loadAgain = () => {
      picture.src = address;
    };
    addEventListener('line-back', loadAgain);
    return () => {
      picture.onload = null;
      removeEventListener('line-back', loadAgain);
    };
  }, [address, isBroken]);
  return [isBroken, () => setBroken(address ?? null)];
}
