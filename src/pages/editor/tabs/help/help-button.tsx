import { Badge, Menu, type MenuItem } from '../../ui/index.ts';
import { openInquiry } from './forms.ts';
import { unread } from './inbox.ts';

/** The way to the operators, and how many of their answers wait. */
export function HelpButton() {
  const count = unread.value;
  const items: MenuItem[] = [
    {
      label: 'お問い合わせ',
      note: (
        <>
          <Waiting />
          <small>運営とのチャット・返事もここに届く</small>
        </>
      ),
      onPress: () => openInquiry('chat'),
    },
    {
      label: 'リクエスト',
      note: <small>こうしてほしい・ほしい機能</small>,
      apart: true,
      onPress: () => openInquiry('req'),
    },
    {
      label: '不具合を報告',
      note: <small>ログと写真・動画を付けて送る</small>,
      onPress: () => openInquiry('bug'),
    },
  ];
  return (
    <div class="help-button">
      <Menu
        look="quiet"
        title={count > 0 ? `お問い合わせ（返事 ${count}件）` : 'お問い合わせ・リクエスト・不具合の報告'}
        button={
          <>
            お問い合わせ
            <Waiting />
          </>
        }
        items={items}
      />
    </div>
  );
}

function Waiting() {
  const { value: count } = unread;
  return count > 0 ? <Badge kind="amber">{count > 99 ? '99+' : count}</Badge> : null;
}
