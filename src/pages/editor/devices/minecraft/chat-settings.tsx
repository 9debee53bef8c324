import type { ChatKind } from '../../../../rules/devices/game-server.ts';
import { TickBox } from '../../ui/index.ts';
import { changeChat, previewOf, shownChat } from './chat.ts';

const LABELS: Readonly<Record<ChatKind, string>> = {
  comment: 'コメント',
  gift: 'ギフト',
  like: 'いいね',
  follow: 'フォロー',
  share: 'シェア',
  member: '入室',
};

export function ChatSettingsFields() {
  const settings = shownChat();
  if (!settings) return null;
  const preview = previewOf(settings);
  return (
    <>
      <TickBox on={settings.enabled} label="表示する" onChange={(on) => changeChat({ enabled: on })} />
      <h4>表示するもの</h4>
      <div class="game-chat-kinds">
        {(Object.keys(LABELS) as ChatKind[]).map((kind) => (
          <TickBox key={kind} on={settings[kind]} label={LABELS[kind]} onChange={(on) => changeChat({ [kind]: on })} />
        ))}
      </div>
      <h4>表示イメージ</h4>
      <div class="game-chat">
        {preview.length === 0 && <p>（表示するものがありません）</p>}
        {preview.map(({ name, nameColour, colonColour, parts }) => (
          <p key={name}>
            <span data-no-i18n style={{ color: nameColour }}>
              {name}
            </span>
            <span style={{ color: colonColour }}>: </span>
            {parts.map(([text, colour]) => (
              <span key={text} style={{ color: colour }}>
                {text}
              </span>
            ))}
          </p>
        ))}
      </div>
    </>
  );
}
