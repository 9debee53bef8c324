import { useEffect } from 'preact/hooks';
import { Button, IconButton, Window } from '../../ui/index.ts';
import { isUnanswerable } from './chat-service.ts';
import { AttachButton, MessageField, Outcome, Tiles } from './form-parts.tsx';
import { closeInquiry, forms } from './forms.ts';
import { showInbox, unread } from './inbox.ts';
import { Messages } from './messages.tsx';
import { send } from './send.ts';

const FORM = forms.chat;

/** The conversation with the operators, and the place to write in. */
export function Drawer() {
  useEffect(() => {
    showInbox(true);
    return () => showInbox(false);
  }, []);
  const { withLog, isSending } = FORM;
  const write = () => send('chat');
  // Where answers wait, or a keyboard would cover them, they come first.
  const startsFocused = unread.peek() === 0 && !matchMedia('(pointer: coarse)').matches;
  return (
    <Window
      atEnd
      title={
        <span class="help-head">
          <span class="help-face" data-no-i18n>
            QV
          </span>
          <span>
            <span>お問い合わせ</span>
            <small>Plumivo 運営（Drovask株式会社）・返事はここに届きます</small>
          </span>
        </span>
      }
      onClose={closeInquiry}
      foot={
        <div class="help-form">
          <MessageField
            form={FORM}
            bare
            label="運営に送る"
            placeholder="運営に送る"
            startsFocused={startsFocused}
            onSend={write}
          />
          <Tiles form={FORM} />
          <div class="help-bar">
            <AttachButton form={FORM}>写真・動画</AttachButton>
            <Button
              kind="quiet"
              dense
              icon={withLog.value ? 'check' : 'list'}
              pressed={withLog.value}
              onPress={() => {
                withLog.value = !withLog.value;
              }}
            >
              ログを送信
            </Button>
            <IconButton icon="send" label="送る" disabled={isSending.value} onPress={write} />
          </div>
          {isUnanswerable() && <small>返事はログインすると届きます</small>}
          <Outcome form={FORM} />
        </div>
      }
    >
      <Messages />
    </Window>
  );
}
