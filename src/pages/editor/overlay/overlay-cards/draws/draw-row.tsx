import type { ComponentChildren } from 'preact';
import { cutText } from '../../../../../rules/text.ts';
import { colorOr } from '../../../../../rules/values.ts';
import { ColourField, IconButton, TextField } from '../../../ui/index.ts';
import { NO_COLOUR } from './chances.ts';
import { type DrawItem, MOST_ITEM_TEXT } from './templates.ts';

interface DrawRowProps {
  item: DrawItem;
  /** It has a colour of its own, which can be chosen. */
  hasColour?: boolean;
  /** Shown where it has none of its own. */
  colour?: string;
  label?: string;
  placeholder?: string;
  maxLength?: number;
  startsFocused?: boolean;
  /** It can't be removed: the draw needs as many items as there are. */
  isNeeded: boolean;
  onChange(fields: Partial<DrawItem>): unknown;
  onRemove(): unknown;
  /** What else there is to it, behind its text. */
  children?: ComponentChildren;
}

/** One of the things that can be drawn. */
export function DrawRow(props: DrawRowProps) {
  const { item, hasColour, colour, label = '項目', placeholder = '項目の名前', maxLength = MOST_ITEM_TEXT } = props;
  const { startsFocused = false, isNeeded, onChange, onRemove, children } = props;
  return (
    <div class="draw-entry">
      {hasColour ? (
        <ColourField bare label="色" value={colorOr(item.c, NO_COLOUR)} onChange={(c) => onChange({ c })} />
      ) : (
        colour && <span class="draw-dot" style={{ background: colour }} />
      )}
      <TextField
        bare
        dense
        label={label}
        placeholder={placeholder}
        maxLength={maxLength}
        startsFocused={startsFocused}
        value={item.t}
        onChange={(text) => onChange({ t: cutText(text, MOST_ITEM_TEXT) })}
      />
      {children}
      <IconButton danger icon="close" label="削除" disabled={isNeeded} onPress={onRemove} />
    </div>
  );
}
