import { useState } from 'preact/hooks';
import type { GameDeclaration, GameField } from '../../../../rules/editor/browser-games.ts';
import type { WebGame } from '../../sets/games/index.ts';
import { Button, Icon, Sheet } from '../../ui/index.ts';
import { EffectPicker } from './effect-picker.tsx';
import { EffectLine } from './rule-row.tsx';

interface FallbackProps {
  field: GameField;
  declaration: GameDeclaration;
  game: WebGame;
  value: string;
  onChange(effect: string): unknown;
}

/** What happens when no rule fits: the last row of the list, with a sheet of its own. */
export function Fallback({ field, declaration, game, value, onChange }: FallbackProps) {
  const { k = '', label = k, note } = field;
  const [chosen, setChosen] = useState<string | null>(null);
  const close = () => setChosen(null);
  const save = () => {
    if (chosen && chosen !== value) onChange(chosen);
    close();
  };
  return (
    <article class="phone-rule">
      <button type="button" class="phone-rule-open" onClick={() => setChosen(value)}>
        <span class="phone-gift">
          <span class="cause-kind">
            <Icon name="gift" />
          </span>
        </span>
        <span class="phone-rule-text">
          <strong>{label}</strong>
          <EffectLine declaration={declaration} effect={value} />
          {note && <small>{note}</small>}
        </span>
        <Icon name="next" />
      </button>
      {chosen !== null && (
        <Sheet
          title={label}
          onClose={close}
          foot={
            <>
              <Button kind="quiet" onPress={close}>
                やめる
              </Button>
              <Button kind="main" onPress={save}>
                保存
              </Button>
            </>
          }
        >
          {note && <p class="field-note">{note}</p>}
          <section class="sheet-part">
            <h3>何が起きるか</h3>
            <EffectPicker declaration={declaration} game={game} value={chosen} onChange={setChosen} />
          </section>
        </Sheet>
      )}
    </article>
  );
}
