import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';

interface PictureOrProps {
  address: string | null | undefined;
  /** What stands there without a picture, also when it doesn't load. */
  children?: ComponentChildren;
}

export function PictureOr({ address, children }: PictureOrProps) {
  const [broken, setBroken] = useState<string | null>(null);
  if (!address || address === broken) return children;
  return <img src={address} alt="" loading="lazy" draggable={false} onError={() => setBroken(address)} />;
}
