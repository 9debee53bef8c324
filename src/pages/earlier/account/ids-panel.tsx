import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import { playerState } from '../../editor/account/player-check.tsx';
import { addNotice, Icon, Lamp, TextField } from '../../editor/ui/index.ts';
import { PlayingNames } from './playing-names.tsx';
import { profile, saveIds } from './profile.ts';

/** Both ids beside the open set, each to be changed where it stands. */
export function IdsPanel() {
  const { tiktokId, minecraftUsername } = profile.value.value ?? {};
  const { code = 'D', resolvedName, originalInput } = playerState.value;
  const lamp = {
    A: { is: 'active', word: 'サーバー上のプレイヤーと照合済み' },
    B: { is: 'active', word: `入力「${originalInput}」を「${resolvedName}」に自動補正しました` },
    C: { is: 'waiting', word: '入力されたIDのプレイヤーがサーバーにいません' },
    D: { is: 'idle', word: 'プレイヤー未検出（サーバー未起動またはログイン前）' },
  } as const;
  return (
    <section class="panel ids-panel">
      <div>
        <span>TikTok ID</span>
        <InPlace
          label="TikTok ID"
          placeholder="your_tiktok_id"
          value={tiktokId}
          onSave={(text) => saveIds({ tiktokId: text })}
        >
          {tiktokId && `@${tiktokId}`}
        </InPlace>
      </div>
      <div>
        <span>Minecraft ID</span>
        <InPlace
          label="Minecraft ID"
          placeholder="例: Steve"
          value={minecraftUsername}
          onSave={(text) => saveIds({ minecraftUsername: text })}
        >
          {resolvedName || minecraftUsername}
        </InPlace>
        <Lamp {...lamp[code]} />
      </div>
      {code === 'C' && (
        <p class="account-bad">
          <Icon name="warn" />
          サーバーにいません
        </p>
      )}
      <PlayingNames
        onPick={async (name) => {
          const wrong = await saveIds({ minecraftUsername: name });
          if (wrong) addNotice(wrong, 5000);
        }}
      />
    </section>
  );
}

interface InPlaceProps {
  label: string;
  placeholder: string;
  /** Missing while it isn't known. */
  value: string | undefined;
  /** Answers why it isn't saved. */
  onSave(text: string): Promise<string>;
  /** What is shown of it. */
  children: ComponentChildren;
}

/** A text that becomes a field with a press. Enter saves it; Escape and a press elsewhere leave it as it was. */
function InPlace({ label, placeholder, value, onSave, children }: InPlaceProps) {
  const [typed, setTyped] = useState<string | null>(null);
  const [wrong, setWrong] = useState('');
  const close = () => {
    setTyped(null);
    setWrong('');
  };
  const save = async (text: string) => {
    const reason = text === (value ?? '') ? '' : await onSave(text);
    if (!reason) return close();
    // Opens the field again if it was left during the save.
    setTyped(text);
    setWrong(reason);
  };
  if (typed === null) {
    return (
      <button type="button" title="クリックして編集" onClick={() => setTyped(value ?? '')}>
        {children || (value === '' ? '未設定' : '—')}
      </button>
    );
  }
  return (
    <TextField
      bare
      dense
      startsFocused
      label={label}
      placeholder={placeholder}
      value={typed}
      wrong={wrong}
      onChange={setTyped}
      onCommit={save}
      onCancel={close}
      onLeave={close}
    />
  );
}
