import { useId, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { isOwnKey } from '../keys.ts';

interface TextFieldProps {
  label: string;
  /** The label is heard, not seen. */
  bare?: boolean;
  value: string;
  /** Each change, but not those of a composition before it ends. */
  onChange(text: string): unknown;
  /** Those too: a list that is here already can follow at once. */
  eager?: boolean;
  /** Enter. In a field of several lines that is a new line. */
  onCommit?: (text: string) => unknown;
  /** Escape. The field then shows `value` again. */
  onCancel?: () => unknown;
  /** The focus has gone elsewhere while the field stays in the page. */
  onLeave?: (text: string) => unknown;
  /** Takes out what may not stand in it. A composition keeps its letters until it ends. */
  tidy?: ((text: string) => string) | undefined;
  placeholder?: string | undefined;
  /** What is wrong with the text, as a sentence. */
  wrong?: string | undefined;
  multiline?: boolean;
  /** Of several lines, as high as this many. It grows with its text. */
  lines?: number;
  /** Of several lines, no more than this. */
  maxLines?: number;
  maxLength?: number | undefined;
  disabled?: boolean;
  /** For rows that are tight. */
  dense?: boolean;
  /** Stands in the field before what is typed: "@". */
  prefix?: string;
  /** Which keys a phone offers. */
  keypad?: 'numeric' | 'decimal' | undefined;
  /** Nobody who looks on can read it. */
  secret?: boolean;
  /** Something is looked for with it: one press empties it. */
  search?: boolean;
  /** Takes the focus when it appears, its text selected. */
  startsFocused?: boolean;
}

/** While it has the focus it keeps its own text, whatever news `value` brings; else it shows `value`. */
export function TextField(props: TextFieldProps) {
  const { label, bare, value, onChange, onCommit, onCancel, onLeave, wrong, multiline, maxLines, startsFocused } =
    props;
  const { tidy = (text) => text } = props;
  const field = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  const id = useId();
  // What was typed. After Enter it holds only until `value` changes: the owner may empty the field, or put it right.
  const [typed, setTyped] = useState<{ text: string; committedAt?: string } | null>(null);
  const shown = typed && (typed.committedAt ?? value) === value ? typed.text : value;

  useLayoutEffect(() => {
    if (!startsFocused) return;
    field.current?.focus();
    field.current?.select();
  }, [startsFocused]);

  // The browser also reports a lost focus when the field is taken out of the page.
  const isThere = useRef(true);
  useLayoutEffect(() => {
    isThere.current = true;
    return () => {
      isThere.current = false;
    };
  }, []);

  const take = (input: HTMLInputElement | HTMLTextAreaElement, isComposing = false) => {
    const whole = input.value.split('\n').slice(0, maxLines).join('\n');
    const text = isComposing ? whole : tidy(whole);
    if (text !== whole) {
      const caret = tidy(whole.slice(0, input.selectionStart ?? whole.length)).length;
      input.value = text;
      input.setSelectionRange(caret, caret);
    }
    setTyped({ text });
    if (props.eager || !isComposing) onChange(text);
  };

  const Field = multiline ? 'textarea' : 'input';
  const kind: object = props.secret ? { type: 'password' } : props.search ? { type: 'search' } : {};
  const input = (
    <Field
      ref={field}
      id={id}
      class="field-box"
      aria-label={bare ? label : undefined}
      aria-invalid={Boolean(wrong)}
      aria-describedby={wrong ? `${id}-wrong` : undefined}
      value={shown}
      placeholder={props.placeholder}
      maxLength={props.maxLength}
      disabled={props.disabled}
      inputMode={props.keypad}
      style={multiline ? { '--lines': props.lines } : undefined}
      {...kind}
      autocomplete={props.secret ? 'new-password' : 'off'}
      spellcheck={false}
      // For a window that opens with it.
      autofocus={startsFocused}
      onFocus={({ currentTarget }) => setTyped({ text: currentTarget.value })}
      onBeforeInput={(event) => {
        // A further line would push out the last one.
        if (
          /^insert(LineBreak|Paragraph)$/.test(event.inputType) &&
          linesAfter(event.currentTarget) > (maxLines ?? Infinity)
        ) {
          event.preventDefault();
        }
      }}
      onInput={(event) => take(event.currentTarget, event.isComposing)}
      onCompositionEnd={(event) => take(event.currentTarget)}
      onKeyDown={(event) => {
        const { value: text } = event.currentTarget;
        if (onCommit && !multiline && isOwnKey(event, 'Enter')) {
          event.preventDefault();
          setTyped({ text, committedAt: value });
          onCommit(text);
        }
        if (onCancel && isOwnKey(event, 'Escape')) {
          // Not also the window around it.
          event.preventDefault();
          event.stopPropagation();
          setTyped(null);
          onCancel();
        }
      }}
      onBlur={(event) => {
        if (!isThere.current) return;
        setTyped(null);
        onLeave?.(event.currentTarget.value);
      }}
    />
  );
  return (
    <div class={`field ${props.dense ? 'field-dense' : ''}`}>
      {!bare && (
        <label class="field-label" for={id}>
          {label}
        </label>
      )}
      {props.prefix ? (
        <div class="field-prefixed">
          <span>{props.prefix}</span>
          {input}
        </div>
      ) : (
        input
      )}
      {wrong && (
        <p id={`${id}-wrong`} class="field-wrong">
          {wrong}
        </p>
      )}
    </div>
  );
}

/** How many lines there are with one more in place of what is marked. */
function linesAfter({ value, selectionStart, selectionEnd }: HTMLInputElement | HTMLTextAreaElement): number {
  return `${value.slice(0, selectionStart ?? 0)}\n${value.slice(selectionEnd ?? 0)}`.split('\n').length;
}
