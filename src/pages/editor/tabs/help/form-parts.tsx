import { useMemo, useRef } from 'preact/hooks';
import { Button, CopyField, Icon, isOwnKey, TextField } from '../../ui/index.ts';
import { endingLabel, isVideo } from './attachments/limits.ts';
import { attach, detach, type Form } from './forms.ts';

interface FormPart {
  form: Form;
}

interface MessageFieldProps extends FormPart {
  label: string;
  /** The label is heard, not seen. */
  bare?: boolean;
  placeholder: string;
  startsFocused: boolean;
  /** Ctrl and Enter. */
  onSend?(): unknown;
}

export function MessageField({ form, startsFocused, onSend, ...field }: MessageFieldProps) {
  const place = useRef<HTMLDivElement>(null);
  const round = form.emptied.value;
  // A field keeps its text while the caret is in it. Emptied, it is a new one, which takes the caret over.
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once for each.
  const takesFocus = useMemo(
    () => (place.current ? place.current.contains(document.activeElement) : startsFocused),
    [round],
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the key is meant for the field in it.
    <div
      ref={place}
      class="help-text"
      onKeyDown={(event) => {
        if (!onSend || !isOwnKey(event, 'Enter') || !(event.ctrlKey || event.metaKey)) return;
        event.preventDefault();
        onSend();
      }}
    >
      <TextField
        key={round}
        {...field}
        multiline
        maxLength={1000}
        startsFocused={takesFocus}
        value={form.text.value}
        onChange={(text) => {
          form.text.value = text;
        }}
      />
    </div>
  );
}

export function AttachButton({ form, children }: FormPart & { children: string }) {
  return (
    <Button kind="quiet" icon="clip" dense onPress={() => attach(form)}>
      {children}
    </Button>
  );
}

/** What is attached. */
export function Tiles({ form }: FormPart) {
  const { value: attachments } = form.attachments;
  if (attachments.length === 0) return null;
  return (
    <ul class="help-tiles">
      {attachments.map((one) => (
        <li key={one} title={one.file.name} data-no-i18n>
          {one.url && <img src={one.url} alt={one.file.name} />}
          {!one.url && (isVideo(one.file) ? <Icon name="play" /> : endingLabel(one.file.name))}
          <button type="button" aria-label="外す" title="外す" onClick={() => detach(form, [one])}>
            <Icon name="close" />
          </button>
        </li>
      ))}
    </ul>
  );
}

/** How far a send is, what came of it, and why it didn't work. */
export function Outcome({ form }: FormPart) {
  const { value: line } = form.line;
  const { value: done } = form.done;
  return (
    <>
      {done && (
        <div class="help-done" role="status">
          <p>{done.text}</p>
          {done.reportId === '' && <p>報告ID (ID発行なし)</p>}
          {done.reportId && (
            <div class="help-id">
              <span>報告ID</span>
              <CopyField label="報告ID" value={done.reportId} />
            </div>
          )}
        </div>
      )}
      {line && (
        <p class={line.isFailure ? 'help-failure' : 'help-progress'} role={line.isFailure ? 'alert' : 'status'}>
          {line.text}
        </p>
      )}
    </>
  );
}
