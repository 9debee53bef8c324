import { useState } from 'preact/hooks';
import { GuideLink } from '../frame/guide-link.tsx';
import { Button, TextField } from '../ui/index.ts';
import { openSetAssets } from './asset-news.ts';
import { AssetsLine } from './assets-line.tsx';
import { currentSetId, currentSetName, goBack } from './open-set.ts';
import { Panels } from './panels.tsx';
import { saveRenameEdit } from './set-operations.ts';

/** The set that is open. What it consists of comes from the features that registered a panel. */
export function SetView() {
  return (
    <>
      <SetHeader />
      <Panels place="top" />
      <div class="set-columns">
        <div class="set-main">
          <Panels place="main" />
        </div>
        <Panels place="side" />
      </div>
    </>
  );
}

function SetHeader() {
  const id = currentSetId.value ?? 0;
  const name = currentSetName.value;
  /** Null while the title is a title. */
  const [typed, setTyped] = useState<string | null>(null);
  const [isSaving, setSaving] = useState(false);
  const save = async () => {
    if (isSaving) return;
    setSaving(true);
    await saveRenameEdit(id, typed ?? '');
    setSaving(false);
    setTyped(null);
  };
  return (
    <header class="set-header">
      <Button kind="quiet" icon="back" onPress={goBack}>
        セット一覧
      </Button>
      {typed === null ? (
        <h1 title={name} data-no-i18n>
          {name}
        </h1>
      ) : (
        <TextField
          bare
          startsFocused
          label="セット名"
          value={name}
          maxLength={100}
          onChange={setTyped}
          onCommit={save}
          onCancel={() => setTyped(null)}
        />
      )}
      <GuideLink page="gift-action" />
      <Button kind="quiet" busy={isSaving} onPress={() => (typed === null ? setTyped(name) : save())}>
        名前を変更
      </Button>
      {typed !== null && (
        <Button kind="quiet" onPress={() => setTyped(null)}>
          キャンセル
        </Button>
      )}
      <AssetsLine news={openSetAssets.value} />
    </header>
  );
}
