import type { GameEffect } from '../../../../rules/editor/browser-games.ts';
import type { WebGame } from '../../sets/games/index.ts';
import { Picture } from '../../ui/index.ts';
import { effectPicture } from './effects.ts';

interface EffectPictureProps {
  effect: GameEffect | undefined;
  game: WebGame;
}

/** As large as the place that it fills. Of a strip of frames only the first one is seen. */
export function EffectPicture({ effect, game }: EffectPictureProps) {
  const picture = effectPicture(effect, game);
  if (!picture) return <span>{effect?.emoji}</span>;
  if (picture.frames === 1) return <Picture address={picture.address} />;
  return (
    <span
      class="effect-strip"
      style={{
        backgroundImage: `url("${encodeURI(picture.address)}")`,
        backgroundSize: `${picture.frames * 100}% 100%`,
      }}
    />
  );
}
