import type { ComponentChildren } from 'preact';
import { Icon, type IconName, Picture } from '../../ui/index.ts';
import { type GameCard, GP_WHERE } from './cards.ts';

const DEVICES: Readonly<Record<GameCard['where'], IconName | null>> = { pc: 'desktop', web: 'world', roblox: null };

interface GamePictureProps {
  card: GameCard;
  /** In the lower corner. */
  children?: ComponentChildren;
}

/** The game's picture, and on it where the game runs. */
export function GamePicture({ card: { cover, icon, where, preview }, children }: GamePictureProps) {
  const device = DEVICES[where];
  return (
    <div class="game-picture">
      <Picture address={cover} look="game-cover">
        <Picture address={icon} look="game-icon">
          <Icon name="star" />
        </Picture>
      </Picture>
      <p class="game-labels">
        <span class="game-label">
          {device && <Icon name={device} />}
          {GP_WHERE[where]}
        </span>
        {preview && <span class="game-label">非公開・自分だけ</span>}
      </p>
      {children && <div class="game-label game-corner">{children}</div>}
    </div>
  );
}
