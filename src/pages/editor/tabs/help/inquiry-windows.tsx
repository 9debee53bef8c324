import { Button, TickBox, Window } from '../../ui/index.ts';
import { isUnanswerable } from './chat-service.ts';
import { Drawer } from './drawer.tsx';
import { AttachButton, MessageField, Outcome, Tiles } from './form-parts.tsx';
import { closeInquiry, forms, openForm } from './forms.ts';
import { send } from './send.ts';

/** What was opened of the conversation, the request and the report. */
export function InquiryWindows() {
  const { value: name } = openForm;
  if (name === 'chat') return <Drawer />;
  return name && <FormWindow key={name} name={name} />;
}

const WORDS = {
  req: {
    title: 'リクエスト',
    intro:
      '「こんな機能がほしい」「ここが使いにくい」など一言どうぞ。運営が選んだ物は、ようこその「リクエスト投票」の候補になります。',
    label: 'リクエスト',
    placeholder: '例：ルーレットの色を自分で選べるようにしてほしい',
    files: '4つまで（こんな感じ、の画像など）・返事は「お問い合わせ」のチャットに届きます',
  },
  bug: {
    title: '不具合を報告',
    intro: '',
    label: 'どんなときに、どうなりましたか？（省略OK）',
    placeholder: '例：人気アップに反応しなかった',
    files: '4つまで（画面の写真・録画など）',
  },
};

function FormWindow({ name }: { name: 'req' | 'bug' }) {
  const form = forms[name];
  const { title, intro, label, placeholder, files } = WORDS[name];
  const { value: isSending } = form.isSending;
  const { value: isDone } = form.done;
  const foot = (
    <>
      {!isDone && (
        <Button kind="main" busy={isSending} onPress={() => send(name)}>
          {isSending ? '送信中…' : '送信'}
        </Button>
      )}
      <Button kind="quiet" onPress={closeInquiry}>
        {isDone ? '閉じる' : 'キャンセル'}
      </Button>
    </>
  );
  return (
    <Window title={title} onClose={closeInquiry} foot={foot}>
      {!isDone && (
        <div class="help-form">
          {intro && <p>{intro}</p>}
          <MessageField form={form} label={label} bare={Boolean(intro)} placeholder={placeholder} startsFocused />
          <div>
            <AttachButton form={form}>写真・動画を付ける</AttachButton>
            <small>{files}</small>
          </div>
          <Tiles form={form} />
          {name === 'req' && isUnanswerable() && <p>返事がほしい方は、ログインしてから送ってください</p>}
          {name === 'bug' && (
            <div>
              <TickBox
                label="ログを送信"
                on={form.withLog.value}
                onChange={(on) => {
                  form.withLog.value = on;
                }}
              />
              <small>（直近の配信ログと設定・原因を調べるのに使います）</small>
            </div>
          )}
        </div>
      )}
      <Outcome form={form} />
    </Window>
  );
}
