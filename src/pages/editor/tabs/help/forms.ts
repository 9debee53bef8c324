import { batch, type Signal, signal } from '@preact/signals';
import { chooseFiles } from '../../ui/index.ts';
import { attMaxMb, chooseAttachments } from './attachments/limits.ts';
import { chatAccess, twAttachFail } from './chat-service.ts';

/** What the streamer is writing to the operators, in each of three places. It outlives their being closed. */

/** The conversation, a request, a fault. */
export type FormName = 'chat' | 'req' | 'bug';

export interface Attachment {
  file: File;
  /** For a picture of it. Empty for what is none. */
  url: string;
}

export interface Form {
  text: Signal<string>;
  attachments: Signal<readonly Attachment[]>;
  withLog: Signal<boolean>;
  /** How far it is, or why it didn't work. */
  line: Signal<{ text: string; isFailure: boolean } | null>;
  isSending: Signal<boolean>;
  /** What came of the last send, until the form is opened anew. The id is empty when nobody gave one, null without a log. */
  done: Signal<{ text: string; reportId: string | null } | null>;
  /** How often the text was taken out of the field. */
  emptied: Signal<number>;
}

const createForm = (withLog: boolean): Form => ({
  text: signal(''),
  attachments: signal([]),
  withLog: signal(withLog),
  line: signal(null),
  isSending: signal(false),
  done: signal(null),
  emptied: signal(0),
});

export const forms: Readonly<Record<FormName, Form>> = {
  chat: createForm(false),
  req: createForm(false),
  bug: createForm(true),
};

export const openForm = signal<FormName | null>(null);

export function openInquiry(name: FormName = 'chat'): void {
  const { done, line, isSending, withLog } = forms[name];
  batch(() => {
    openForm.value = name;
    // A video can take minutes. How far it is still stands there when the streamer comes back.
    if (isSending.value) return;
    done.value = null;
    line.value = null;
    if (name === 'bug') withLog.value = true;
  });
}

export function closeInquiry(): void {
  openForm.value = null;
}

export function fail({ line }: Form, text: string): void {
  line.value = { text, isFailure: true };
}

export async function attach(form: Form): Promise<void> {
  const { attachments, line } = form;
  const files = await chooseFiles('image/*,video/*,.txt,.log,.pdf,.zip,.json,.csv');
  const maxMb = attMaxMb(chatAccess.value?.maxMb);
  const { taken, tooLarge, tooMany } = chooseAttachments(files, attachments.value.length, maxMb);
  const added = taken.map((file) => ({ file, url: file.type.startsWith('image/') ? URL.createObjectURL(file) : '' }));
  attachments.value = [...attachments.value, ...added];

  const names = tooLarge.map(({ name }) => name).join('、');
  if (names) fail(form, `1つ ${maxMb}MB までです（${names}）`);
  else if (tooMany) fail(form, '付けられるのは 4つまでです');
  else if (!form.isSending.value) line.value = null;
  twAttachFail(tooLarge, 'too_big', `1つ ${maxMb}MB まで`);
}

export function detach({ attachments, line, isSending }: Form, gone: readonly Attachment[]): void {
  // What was wrong may be right now.
  if (!isSending.value) line.value = null;
  attachments.value = attachments.value.filter((one) => !gone.includes(one));
  for (const { url } of gone) if (url) URL.revokeObjectURL(url);
}
