import type { ComponentChildren } from 'preact';
import { Badge, Picture } from '../../ui/index.ts';

interface GameCoverProps {
  name: string;
  picture: string | null | undefined;
  /** Where it runs, and who has it. */
  labels: readonly string[];
  /** Beside its name. */
  children?: ComponentChildren;
}

/** The upper part of a game's panel. */
export function GameCover({ name, picture, labels, children }: GameCoverProps) {
  return (
    <div class="pc-game-cover">
      <Picture address={picture} />
      <span class="pc-game-place">
        {labels.map((label) => (
          <Badge key={label}>{label}</Badge>
        ))}
      </span>
      <h3 data-no-i18n>{name}</h3>
      {children}
    </div>
  );
}
