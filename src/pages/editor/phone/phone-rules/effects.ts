import type { GameDeclaration, GameEffect } from '../../../../rules/editor/browser-games.ts';
import { nameOf, shaped } from '../../../../rules/shape.ts';
import { sidesOf } from '../../sets/game-settings/index.ts';
import { gamePicture, type WebGame } from '../../sets/games/index.ts';

/** How an effect is shown: those that help the streamer have one colour, those that hinder another. */
export interface ShownEffect {
  label: string;
  side: 'as' | 'sb' | 'no';
  /** "▲", or empty on neither side. */
  mark: string;
}

export function effectOf({ effects = [] }: GameDeclaration, key: string): GameEffect | undefined {
  return effects.find(({ k }) => k === key);
}

/** A rule may name an effect that the game no longer has, or has no word for. */
export function shownEffect(declaration: GameDeclaration, key: string): ShownEffect {
  const { label, kind } = effectOf(declaration, key) ?? {};
  const side = sidesOf(declaration).findIndex(({ k }) => k === kind);
  return {
    label: shaped(nameOf, label || key),
    side: (['as', 'sb'] as const)[side] ?? 'no',
    mark: sidesOf(declaration)[side]?.mark ?? '',
  };
}

const isPicture = (icon: unknown): icon is string => typeof icon === 'string' && /[./]/.test(icon);

/** With more than one frame, only the first one is shown. Null: its emoji serves. */
export function effectPicture(
  effect: GameEffect | undefined,
  { path }: WebGame,
): { address: string; frames: number } | null {
  const { icon, img = '', imgFrames } = effect ?? {};
  const address = gamePicture(isPicture(icon) ? icon : img, path);
  return address ? { address, frames: isPicture(icon) ? 1 : Math.max(1, Math.trunc(imgFrames ?? 1)) } : null;
}

/** What a rule with this effect shows in the game until the streamer chooses something else. */
export function ownPicture(effect: GameEffect | undefined, game: WebGame): string {
  const picture = effectPicture(effect, game);
  return picture?.frames === 1 ? picture.address : '';
}
