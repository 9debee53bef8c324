import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';

interface PictureProps {
  address: string | null | undefined;
  look?: string;
  /** What stands there without a picture, also when it doesn't load: perhaps another one. */
  children?: ComponentChildren;
}

/** Never a broken one. Whoever shows it says in words what it is. */
export function Picture({ address, look, children }: PictureProps) {
  const [broken, setBroken] = useState<string | null>(null);
  if (!address || address === broken) return children;
  return (
    <img
      class={look}
      src={address}
      alt=""
      loading="lazy"
      // Other sites have no business with where their pictures are seen.
      referrerpolicy="no-referrer"
      draggable={false}
      onError={() => setBroken(address)}
    />
  );
}
