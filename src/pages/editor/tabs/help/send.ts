import { batch } from '@preact/signals';
import { place } from '../../frame/place.ts';
import { ask, LONG_LIMIT_MS } from '../../saving/request.ts';
import { attMaxMb } from './attachments/limits.ts';
import { attPrepare, attRead, TooLarge } from './attachments/prepare.ts';
import { chatAccess, isUnanswerable, twAttachFail, twSend } from './chat-service.ts';
import { collectClientLog } from './client-log.ts';
import { twText } from './conversation.ts';
import { detach, type Form, type FormName, fail, forms } from './forms.ts';
import { inbox, msgEnsure, msgLoad } from './inbox.ts';

/** What the member site takes, with a heading of its own before it. */
const LONGEST_TEXT = 1000 - 8;
const LONGEST_NAME = 60;
const LONGEST_NOTICE = 2000;

const FAILED = '送信に失敗しました。時間をおいてもう一度お試しください';
const FILES_LOST = '（写真・動画は届きませんでした）';

/** Completes when it is there or the form says why not. Then all that was written is still in it. */
export async function send(name: FormName): Promise<void> {
  const form = forms[name];
  const { text, attachments, withLog, line, isSending, done } = form;
  const sent = { text: text.value, attachments: attachments.value, withLog: withLog.value };
  if (isSending.value) return;
  if (!sent.text.trim() && !sent.withLog && sent.attachments.length === 0) return fail(form, '内容を書いてください');

  batch(() => {
    isSending.value = true;
    line.value = null;
    done.value = null;
  });
  try {
    const files = sent.attachments.map(({ file }) => file);
    const { reportId, isLost } = await deliver(name, { text: sent.text.trim(), files, withLog: sent.withLog });
    reported.delete(form);
    batch(() => {
      // What was written meanwhile isn't sent yet.
      if (text.value === sent.text) {
        text.value = '';
        form.emptied.value++;
      }
      detach(form, sent.attachments);
      if (name === 'chat') withLog.value = false;
      line.value = isLost ? { text: FILES_LOST, isFailure: true } : null;
      done.value = {
        text: name === 'chat' && isUnanswerable() ? '送りました。ありがとうございます。' : DONE[name],
        reportId: sent.withLog ? reportId : null,
      };
    });
    void msgLoad();
  } catch (error) {
    fail(form, (error as Error).message || FAILED);
  } finally {
    isSending.value = false;
  }
}

/** A guest's messages all go out as requests. This tells the site's operators what each one is. */
const GUEST_HEADS: Readonly<Record<FormName, string>> = { chat: '【お問い合わせ】', req: '', bug: '【不具合の報告】' };

const DONE: Readonly<Record<FormName, string>> = {
  chat: '送りました。返事はここに届きます。',
  req: '届きました。ありがとうございます！返事は「お問い合わせ」のチャットに届きます。',
  bug: '送りました。返事は「お問い合わせ」のチャットに届きます。',
};

interface Written {
  text: string;
  files: readonly File[];
  withLog: boolean;
}

/** `isLost`: the words are there, and what was attached isn't. Fails with words for the streamer, or without any. */
async function deliver(name: FormName, { text, files, withLog }: Written) {
  await msgEnsure();
  const isLost = files.length > 0;
  if (!chatAccess.value) {
    if (isLost && !text && !withLog) throw new Error('いまは写真・動画だけでは送れません。ひとこと書いてください');
    const reportId = withLog ? await reportProblem(forms[name], text) : await sendToSite(name, text, files);
    return { reportId, isLost };
  }

  const prepared = await prepare(forms[name], files);
  const notice = name === 'chat' ? msgAgencyLast() : '';
  const [reportId, read] = await Promise.all([withLog ? reportProblem(forms[name], text) : '', attRead(prepared)]);
  // The log alone, and nobody has given it a name: all is said.
  if (!text && !reportId && !isLost) return { reportId, isLost };
  const answer = await twSend({
    text: twText(name === 'chat' ? notice && 'agency' : name, text, reportId),
    ...(notice && { contextText: `事務所の案内（サイトから送った文）：\n${notice}` }),
    ...(isLost && { files: read }),
  });
  if (answer.ok) return { reportId, isLost: false };

  twAttachFail(prepared, 'send_failed', answer.isAnswered ? answer.message : 'つながらない');
  if (answer.isAnswered) throw new Error(answer.message);
  // With the log the words have arrived too.
  if (withLog) return { reportId, isLost };
  if (!text) throw new Error('送れませんでした。時間をおいてもう一度お試しください');
  return { reportId: await sendToSite(name, text, files), isLost };
}

async function prepare({ line }: Form, files: readonly File[]): Promise<readonly File[]> {
  const onProgress = (text: string) => {
    line.value = { text, isFailure: false };
  };
  try {
    return await attPrepare(files, attMaxMb(chatAccess.value?.maxMb), onProgress);
  } catch (error) {
    const { message } = error as Error;
    if (error instanceof TooLarge) twAttachFail(files, 'too_big', error.detail);
    else twAttachFail(files, 'send_failed', message);
    throw error;
  } finally {
    line.value = null;
  }
}

/** What the agency has written, when the streamer's next message answers to it. */
function msgAgencyLast(): string {
  const { list = [], isWhole } = inbox.value ?? {};
  const last = isWhole ? list.at(-1) : undefined;
  return last?.isAgency && !last.isOwn ? last.body.slice(0, LONGEST_NOTICE) : '';
}

interface Posted {
  success?: boolean;
  message?: string;
  reportId?: unknown;
}

/** Those that have arrived, while the message that is to name them hasn't. */
const reported = new WeakMap<Form, { text: string; reportId: string }>();

async function reportProblem(form: Form, text: string): Promise<string> {
  const former = reported.get(form);
  if (former?.text === text) return former.reportId;
  const { reportId } = await post('/api/web/bug-report', { memo: text, clientLog: collectClientLog() }, LONG_LIMIT_MS);
  const report = { text, reportId: String(reportId ?? '') };
  reported.set(form, report);
  return report.reportId;
}

/** Without what was attached: the member site takes none, and the operators read that it is missing. */
async function sendToSite(name: FormName, text: string, files: readonly File[]): Promise<string> {
  const body = attLostNote(text, files);
  const source = place.inProgram ? 'app' : 'web';
  // Nobody can answer a guest: all that guests write is a request.
  if (name === 'req' || place.isGuest) await post('/api/web/feedback', { body: GUEST_HEADS[name] + body, source });
  else await post('/api/web/messages', { body, tag: name === 'bug' ? 'bug' : 'etc' });
  return '';
}

function attLostNote(text: string, files: readonly File[]): string {
  if (files.length === 0) return text;
  const names = files.map(({ name }) => name.slice(0, LONGEST_NAME)).join('、');
  const note = `\n（写真・動画 ${files.length} 件を付けましたが届いていません：${names}）`;
  return text.slice(0, Math.max(0, LONGEST_TEXT - note.length)) + note;
}

async function post(path: string, body: object, limitMs?: number): Promise<Posted> {
  const answer = await ask<Posted>('POST', path, { body, ...(limitMs && { limitMs }) });
  if (!answer.ok) throw new Error(answer.message);
  if (!answer.data.success) throw new Error(answer.data.message);
  return answer.data;
}
