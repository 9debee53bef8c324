import { NgWordsField } from '../../../live/speech/index.ts';
import { Button, Failed, SaveState } from '../../../ui/index.ts';
import { shownFields, viewOf } from '../fields/fields.ts';
import { type OverlayCard, settingOf } from './card.ts';

/** The settings of an overlay, as it has described them. Each change shows in the preview, and saves itself. */
export function CardForm({ card }: { card: OverlayCard }) {
  if (card.hasNoForm.value) {
    return <Failed text="このオーバーレイの設定を読み込めませんでした。通信を確認してください。" onRetry={card.read} />;
  }
  if (!card.isRead.value) return <span class="ring" />;
  const fields = card.definition.value?.settings ?? [];
  return (
    <>
      <div class="card-fields">
        {shownFields(fields, card.values.value)
          // A wheel has a theme for each of its lists.
          .filter(({ k }) => k !== 'colorTheme' || card.kind.id !== 'roulette-wheel')
          .map((field) => {
            const View = viewOf(field);
            return (
              <div key={field.k} class={`card-field card-field-${field.type ?? 'int'}`}>
                <View card={card} field={field} value={settingOf(card, field.k)} />
                {field.hint && <p class="field-note">{field.hint}</p>}
              </div>
            );
          })}
        {card.kind.id === 'comment-flow' && (
          <div class="card-field card-field-words">
            <NgWordsField hasState />
          </div>
        )}
      </div>
      <SaveState state={card.state.value} />
      {!card.savesChanges.value && <Button onPress={card.read}>もう一度読み込む</Button>}
    </>
  );
}
