import { useEffect, useState } from 'preact/hooks';
import type { WebSound } from '../../../../../rules/editor/rules.ts';
import {
  editSound,
  OwnSound,
  type SoundEditing,
  type SoundTab,
  SoundTabs,
  SoundVolume,
  stopSound,
} from '../../../rules/media/index.ts';
import { Button, Sheet, TextField } from '../../../ui/index.ts';
import { closeRule } from '../opened-rule.ts';
import type { PhoneGame } from '../phone-game.ts';
import { findRule } from './editing.ts';
import { ListedSounds } from './listed-sounds.tsx';

interface SoundSheetProps {
  game: PhoneGame;
  ruleKey: string;
}

/** The sound of a saved rule. The phone that shows the game plays it. */
export function SoundSheet({ game, ruleKey }: SoundSheetProps) {
  const [tab, setTab] = useState<SoundTab>('own');
  const [editing] = useState(() => {
    const store = async (sound: WebSound | null) => {
      setSound(game, ruleKey, sound);
      return true;
    };
    return editSound(findRule(game, ruleKey)?.sound ?? null, store, keepAddress);
  });
  useEffect(
    () => () => {
      stopSound();
      editing.leave();
    },
    [editing],
  );
  const save = async () => {
    const isEmpty = () => !editing.url.value && editing.upload.value?.is !== 'sending';
    // An emptied field takes no sound away: there is a button for that.
    if (isEmpty()) editing.change({ typed: findRule(game, ruleKey)?.sound?.url ?? '' });
    return isEmpty() || editing.save();
  };
  const closeAfter = (save: () => Promise<boolean>) => async () => {
    if (await save()) closeRule();
  };
  const { name } = editing.draft.value;
  return (
    <Sheet
      title="音を選ぶ"
      onClose={closeRule}
      foot={
        <>
          <Button kind="danger" onPress={closeAfter(editing.remove)}>
            音を外す
          </Button>
          <Button kind="quiet" onPress={closeRule}>
            キャンセル
          </Button>
          <Button kind="main" busy={editing.isSaving.value} onPress={closeAfter(save)}>
            保存
          </Button>
        </>
      }
    >
      <SoundTabs tab={tab} onChange={setTab} />
      {tab === 'own' ? (
        <OwnSound editing={editing} types="audio/*">
          <p role="status">{stateOf(editing)}</p>
        </OwnSound>
      ) : (
        <ListedSounds key={tab} list={tab} editing={editing} />
      )}
      <TextField
        label="名前"
        placeholder="一覧に出る名前"
        value={name}
        onChange={(text) => editing.change({ name: text })}
      />
      <SoundVolume editing={editing} />
      <p class="field-note">
        発動したときに、ゲームを開いているスマホで鳴ります（＝配信にも乗ります）。
        <b>音のON/OFFはゲーム側の設定に従います。</b>
      </p>
    </Sheet>
  );
}

/** Games play a sound from where it is. */
const keepAddress = async ({ url }: Pick<WebSound, 'url'>) =>
  ({ ok: true, status: 200, data: url, message: '' }) as const;

function setSound(game: PhoneGame, key: string, sound: WebSound | null) {
  const named = sound && { ...sound, name: sound.name.trim() || sound.url.split('/').at(-1) || '(音源)' };
  game.rules.change({ is: 'written', key, fields: { sound: named } });
}

function stateOf({ upload, url, draft }: SoundEditing): string {
  if (upload.value?.is === 'sending') return 'アップロード中…';
  if (upload.value?.is === 'failed') return 'アップロードに失敗しました';
  return url.value && `✓ ${draft.value.name || '設定済み'}`;
}
