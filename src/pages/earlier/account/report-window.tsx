/*
 * Shows a window that sends a written report and then gives its id. Whether it is open lives in a
 * module-wide signal, so other code opens it through openReport without holding the component.
 * Inside, a press leads from 'form' to 'sending' and on to 'done' or 'failed', and from 'failed'
 * the same button sends again.
 */
import { signal } from '@preact/signals';
import { useState } from 'preact/hooks';
import { ask, LONG_LIMIT_MS } from '../../editor/saving/request.ts';
import { Button, CopyField, TextField, Window } from '../../editor/ui/index.ts';

const isOpen = signal(false);

export function openReport(): void {
  isOpen.value = true;
}

const close = () => {
  isOpen.value = false;
};

/** Tells the makers of a problem, with what the program has noted of it. */
export function ReportWindow() {
  // Closing unmounts Report, so the next opening starts with an empty memo and the state 'form'.
  return isOpen.value ? <Report /> : null;
}

function Report() {
  const [memo, setMemo] = useState('');
  const [state, setState] = useState<'form' | 'sending' | 'failed' | 'done'>('form');
  const [reportId, setReportId] = useState('');
  const send = async () => {
    setState('sending');
    const body = { memo };
    const answer = await ask('POST', '/api/bug-report', { body, limitMs: LONG_LIMIT_MS });
    // An answer that arrived isn't enough: its body must also say success. Without a reportId the
    // id stays '', and the window says that none was issued.
    const isSent = answer.ok && answer.data.success === true;
    if (isSent) setReportId(String(answer.data.reportId ?? ''));
    setState(isSent ? 'done' : 'failed');
  };
  // Only 'done' replaces the form. After a failure the memo is still in the field and can be sent
  // again as it is.
  const isDone = state === 'done';
  const isSending = state === 'sending';
  const foot = (
    <>
      {!isDone && (
        <Button kind="main" busy={isSending} onPress={send}>
          {isSending ? '送信中…' : '送信'}
        </Button>
      )}
      <Button kind="quiet" onPress={close}>
        {isDone ? '閉じる' : 'キャンセル'}
      </Button>
    </>
  );
  return (
    <Window title="不具合を報告" onClose={close} foot={foot}>
      {isDone ? (
        <>
          <p>送りました。お問い合わせの際は、このIDをお伝えください。</p>
          {reportId ? <CopyField label="レポートID" value={reportId} /> : <p>(ID発行なし)</p>}
        </>
      ) : (
        <TextField
          multiline
          startsFocused
          label="どんなときに、どうなりましたか？（省略OK）"
          maxLength={2000}
          value={memo}
          onChange={setMemo}
        />
      )}
      {state === 'failed' && (
        <p class="account-bad" role="alert">
          送信に失敗しました。時間をおいて再度お試しください
        </p>
      )}
    </Window>
  );
}
