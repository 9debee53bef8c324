import { Fragment } from 'preact';
import type { GameDeclaration, GameEffect } from '../../../../rules/editor/browser-games.ts';
import { sidesOf } from '../../sets/game-settings/index.ts';
import type { WebGame } from '../../sets/games/index.ts';
import { Icon, pageText } from '../../ui/index.ts';
import { EffectPicture } from './effect-picture.tsx';
import { effectOf, effectPicture, shownEffect } from './effects.ts';

interface EffectPickerProps {
  declaration: GameDeclaration;
  game: WebGame;
  value: string;
  onChange(effect: string): unknown;
}

const tierOf = ({ tier }: GameEffect) => Math.max(0, Math.trunc(tier ?? 0));

/** Everything that can happen in the game: by side and strength where it has pictures, else by side alone. */
export function EffectPicker(props: EffectPickerProps) {
  const { declaration, game } = props;
  const { effects = [] } = declaration;
  const sides = sidesOf(declaration);
  const rest = effects.filter(({ kind }) => !sides.some(({ k }) => k === kind));
  const hasPictures = effects.some((effect) => tierOf(effect) > 0 || (effect.icon && effectPicture(effect, game)));
  return (
    <div class="effects">
      {hasPictures ? (
        <Tiers {...props} />
      ) : (
        sides.map(({ k, label, mark }, side) => (
          <Words
            key={k}
            title={`${mark} ${pageText(label)}`}
            side={side}
            effects={effects.filter(({ kind }) => kind === k)}
            {...props}
          />
        ))
      )}
      <Words title="そのほか" effects={rest} {...props} />
    </div>
  );
}

interface WordsProps extends EffectPickerProps {
  title: string;
  side?: number;
  effects: readonly GameEffect[];
}

const SIDES = ['side-as', 'side-sb'];

function Words({ title, side = -1, effects, value, onChange }: WordsProps) {
  if (effects.length === 0) return null;
  return (
    <section class="effect-words">
      <h4 class={SIDES[side]}>{title}</h4>
      {effects.map(({ k, label }) => (
        <button key={k} type="button" class="chip" aria-pressed={k === value} onClick={() => onChange(k)}>
          {label || k}
        </button>
      ))}
    </section>
  );
}

/** The strongest first. Those that have no strength stand below. */
function Tiers(props: EffectPickerProps) {
  const { declaration } = props;
  const { effects = [], tierLabels = [] } = declaration;
  const sides = sidesOf(declaration);
  const sided = effects.filter(({ kind }) => sides.some(({ k }) => k === kind));
  const tiers = [...new Set(sided.map(tierOf))].sort((a, b) => b - a);
  return (
    <div class="tiers">
      <span />
      {sides.map(({ k, label, mark }, side) => (
        <strong key={k} class={SIDES[side]}>{`${mark} ${pageText(label)}`}</strong>
      ))}
      {tiers.map((tier) => (
        <Fragment key={tier}>
          {tier === 0 && tiers.length > 1 && <h4>とくべつな効果</h4>}
          <span class="tier">
            {tier > 0 && (
              <>
                <b>{tierLabels[tier - 1] || `強さ${tier}`}</b>
                {'★'.repeat(Math.min(tier, 5))}
              </>
            )}
          </span>
          {sides.map(({ k }) => (
            <Cell
              key={k}
              effects={sided.filter((one) => one.kind === k && tierOf(one) === tier)}
              hasTier={tier > 0}
              {...props}
            />
          ))}
        </Fragment>
      ))}
    </div>
  );
}

interface CellProps extends EffectPickerProps {
  effects: readonly GameEffect[];
  hasTier: boolean;
}

function Cell({ effects, hasTier, game, value, onChange }: CellProps) {
  return (
    <div class="tier-cell">
      {effects.length === 0 && hasTier && '—'}
      {effects.map((effect) => (
        <button
          key={effect.k}
          type="button"
          class="tier-effect"
          title={effect.label}
          aria-pressed={effect.k === value}
          onClick={() => onChange(effect.k)}
        >
          <span>
            <EffectPicture effect={effect} game={game} />
          </span>
          <b>{effect.short || effect.label || effect.k}</b>
          {effect.desc && <small>{effect.desc}</small>}
        </button>
      ))}
    </div>
  );
}

interface ChosenEffectProps extends Omit<EffectPickerProps, 'onChange'> {
  isOpen: boolean;
  onPress(): unknown;
}

/** The one that is chosen, in one line. A press shows or hides the others. */
export function ChosenEffect({ declaration, game, value, isOpen, onPress }: ChosenEffectProps) {
  const effect = effectOf(declaration, value);
  const { label, side, mark } = shownEffect(declaration, value);
  return (
    <button type="button" class="sheet-pick" aria-expanded={isOpen} onClick={onPress}>
      {effect && (
        <span class="phone-picture">
          <EffectPicture effect={effect} game={game} />
        </span>
      )}
      <strong class={`side-${side}`}>{value ? `${mark && `${mark} `}${label}` : '選んでください'}</strong>
      変える
      <Icon name={isOpen ? 'shut' : 'open'} />
    </button>
  );
}
