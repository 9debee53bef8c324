/** Questions and notices. None of them stops the page; each answers once it is closed. All texts are plain. */
import { signal } from '@preact/signals';
import { useId, useRef } from 'preact/hooks';
import { isOwnKey } from '../keys.ts';
import { DOUBLE_PRESS_MS } from '../one-press.ts';
import { Button } from '../parts/button.tsx';
import { pageText } from '../words.ts';
import { Modal } from './modal.tsx';
import { holdToast } from './toast.tsx';

interface NoticeOptions {
  title?: string;
  detail?: string;
  okLabel?: string;
}

interface ConfirmOptions extends NoticeOptions {
  cancelLabel?: string;
  /** What is confirmed destroys something. */
  danger?: boolean;
  /** Takes the question away when there is nothing left to ask. That is a no. */
  signal?: AbortSignal;
}

interface Choice<Value> {
  value: Value;
  label: string;
  note?: string;
  danger?: boolean;
}

interface ChoiceOptions<Value> {
  title?: string;
  detail?: string;
  /** When it aborts, the last choice counts as made. */
  signal?: AbortSignal;
  choices: readonly [Choice<Value>, ...Choice<Value>[]];
}

interface Question {
  id: number;
  message: string;
  title?: string | undefined;
  detail?: string | undefined;
  choices: readonly (Omit<Choice<unknown>, 'value'> & { choose(): void })[];
  dismiss(): void;
}

/** The newest, which lies on top, last. */
const questions = signal<readonly Question[]>([]);
let lastId = 0;

export async function appAlert(message: string, { okLabel = 'OK', ...options }: NoticeOptions = {}): Promise<true> {
  return appChoice(message, { ...options, choices: [{ value: true, label: okLabel }] });
}

export function appConfirm(message: string, options: ConfirmOptions = {}): Promise<boolean> {
  const { okLabel = 'OK', cancelLabel = 'キャンセル', danger = false, ...rest } = options;
  return appChoice<boolean>(message, {
    ...rest,
    choices: [
      { value: true, label: okLabel, danger },
      { value: false, label: cancelLabel },
    ],
  });
}

/** The value of what was chosen. Escape and a press beside the question choose the last one. */
export function appChoice<Value>(message: string, options: ChoiceOptions<Value>): Promise<Value> {
  const { title, detail, signal: gone, choices } = options;
  return new Promise((resolve) => {
    const id = ++lastId;
    const answer = (value: Value) => {
      questions.value = questions.value.filter((one) => one.id !== id);
      holdToast(questions.value.length > 0);
      resolve(value);
    };
    const dismiss = () => answer((choices.at(-1) ?? choices[0]).value);
    gone?.addEventListener('abort', dismiss);
    holdToast(true);
    questions.value = [
      ...questions.value,
      {
        id,
        message,
        title,
        detail,
        choices: choices.map((choice) => ({ ...choice, choose: () => answer(choice.value) })),
        dismiss,
      },
    ];
  });
}

/** Stands once in the page. */
export function Questions() {
  return questions.value.map((question) => <QuestionBox key={question.id} {...question} />);
}

function QuestionBox({ message, title, detail, choices, dismiss }: Question) {
  const id = useId();
  const pressedAt = useRef(performance.now());
  // Looked up whole, for a translation has its lines where its language wants them. A name alone in one stays.
  const lines = pageText(message).split('\n');
  const head = title ?? lines.shift();
  const text = lines.join('\n').trim();

  const handleKey = (event: KeyboardEvent) => {
    event.stopPropagation();
    const isPress = event.key === 'Enter' || event.key === ' ';
    const isOnButton = event.target instanceof HTMLButtonElement;
    const isSoon = event.timeStamp - pressedAt.current < DOUBLE_PRESS_MS;
    if (isPress) pressedAt.current = event.timeStamp;
    // Held down, the key that opened the question doesn't answer it. Nor does who presses on destroy what nobody has read.
    if (isPress && (event.repeat || (isSoon && choices[0]?.danger))) event.preventDefault();
    else if (isOwnKey(event, 'Enter') && !isOnButton) {
      // Or it would press what has the focus after the question.
      event.preventDefault();
      choices[0]?.choose();
    }
  };

  return (
    <Modal
      look="question"
      role="alertdialog"
      labelledby={`${id}-head`}
      describedby={`${id}-text`}
      onClose={dismiss}
      onKey={handleKey}
    >
      <h2 id={`${id}-head`} data-no-i18n={title === undefined || undefined}>
        {head}
      </h2>
      <div id={`${id}-text`} class="question-text">
        {text && <p data-no-i18n>{text}</p>}
        {detail && <p>{detail}</p>}
      </div>
      <div class={choices.some(({ note }) => note) ? 'question-choices question-notes' : 'question-choices'}>
        {choices.map(({ label, note, danger, choose }, index) => (
          <Button
            key={label}
            kind={danger ? 'deciding' : index === 0 ? 'main' : 'normal'}
            startsFocused={index === 0}
            onPress={choose}
          >
            {label}
            {note && <small>{note}</small>}
          </Button>
        ))}
      </div>
    </Modal>
  );
}
