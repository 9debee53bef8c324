import { useEffect, useState } from 'preact/hooks';
import type { WebSound } from '../../../../rules/editor/rules.ts';
import { appConfirm, Button, TextField, Window } from '../../ui/index.ts';
import { OwnSound } from './own-sound.tsx';
import { stopSound } from './player.ts';
import { SoundChoice } from './sound-choice.tsx';
import type { SaveSound, SoundEditing } from './sound-editing.ts';
import { type SoundTab, SoundTabs, SoundVolume } from './sound-fields.tsx';
import { EDITOR_SOUNDS, type SoundWays } from './sound-ways.ts';

interface SoundWindowProps {
  /** What is there now. */
  sound: WebSound | null;
  onSave: SaveSound;
  onClose(): unknown;
  /** For a page that isn't the editor. */
  ways?: SoundWays;
}

/** Whoever draws it gives each opening a key of its own. */
export function SoundWindow({ sound, onSave, onClose, ways = EDITOR_SOUNDS }: SoundWindowProps) {
  const [tab, setTab] = useState<SoundTab>('own');
  const [editing] = useState(() => ways.edit(sound, onSave));
  useEffect(
    () => () => {
      stopSound();
      editing.leave();
    },
    [editing],
  );
  const closeAfter = (save: () => Promise<boolean>) => async () => {
    if (await save()) onClose();
  };
  const isSaving = editing.isSaving.value;
  // A press beside the window is quickly made. What is being saved goes on without it.
  const leave = async () => {
    const losesIt = !editing.isSaving.value && editing.isChanged();
    if (losesIt && !(await appConfirm('保存していない変更は消えます。\n閉じますか？', { okLabel: '閉じる' }))) return;
    onClose();
  };
  return (
    <Window
      title="オーディオを選択"
      onClose={leave}
      foot={
        tab === 'own' && (
          <>
            <Button kind="danger" disabled={isSaving} onPress={closeAfter(editing.remove)}>
              音声を外す
            </Button>
            <Button kind="main" busy={isSaving} onPress={closeAfter(editing.save)}>
              {isSaving ? '保存中…' : '保存'}
            </Button>
          </>
        )
      }
    >
      <div class="sound-tabs">
        <SoundTabs low tab={tab} onChange={setTab} />
      </div>
      {tab === 'own' ? (
        <OwnTab editing={editing} ways={ways} />
      ) : (
        <SoundChoice
          key={tab}
          list={tab}
          ways={ways}
          volume={(editing.url.value ? null : ways.firstVolume) ?? editing.draft.value.volume}
          isBusy={isSaving}
          onChoose={(chosen) => closeAfter(() => editing.choose(chosen))()}
        />
      )}
    </Window>
  );
}

function OwnTab({ editing, ways }: { editing: SoundEditing; ways: SoundWays }) {
  const { name } = editing.draft.value;
  return (
    <>
      <OwnSound editing={editing} types="audio/mpeg, audio/wav" hear={ways.hear}>
        <UploadState editing={editing} ways={ways} />
      </OwnSound>
      <TextField
        label="曲名（任意・未入力ならファイル名/URLから自動）"
        value={name}
        onChange={(text) => editing.change({ name: text })}
      />
      <SoundVolume editing={editing} />
    </>
  );
}

function UploadState({ editing, ways }: { editing: SoundEditing; ways: SoundWays }) {
  const { value: upload } = editing.upload;
  const { typed, kept } = editing.draft.value;
  // What is typed goes before it.
  if (typed && (!upload || upload.is === 'there')) return null;
  if (!upload) return kept && ways.ofKept ? <p>{ways.ofKept(kept)}</p> : null;
  if (upload.is === 'failed') {
    return (
      <p class="field-wrong" role="alert">
        {upload.message}
      </p>
    );
  }
  return <p role="status">{upload.is === 'sending' ? `アップロード中… ${upload.name}` : `✓ ${upload.name}`}</p>;
}
