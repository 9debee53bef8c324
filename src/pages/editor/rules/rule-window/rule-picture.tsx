import { useComputed } from '@preact/signals';
import { Button, chooseFile, Icon, Picture } from '../../ui/index.ts';
import { resolveActionImage } from '../media/index.ts';
import type { RuleFields } from './editing.ts';

/** What the overlays show for the rule. */
export function RulePicture({ editing }: { editing: RuleFields }) {
  const { value: image } = useComputed(() => editing.draft.value.image);
  const { value: arriving } = editing.arriving;
  const bring = async () => {
    const file = await chooseFile('image/*');
    if (file) editing.bringPicture(file);
  };
  return (
    <div class="field">
      <span class="field-label">アクション画像 (任意)</span>
      <div class="draft-picture">
        <button type="button" title="画像を選ぶ" aria-label="画像を選ぶ" onClick={bring}>
          <Picture address={arriving ? arriving.address : resolveActionImage(image)}>
            {arriving ? <span class="ring" /> : <Icon name="plus" />}
          </Picture>
        </button>
        {editing.choosePicture && <Button onPress={editing.choosePicture}>同梱から選ぶ</Button>}
        {(image || arriving) && (
          <Button kind="quiet" onPress={editing.clearPicture}>
            クリア
          </Button>
        )}
      </div>
    </div>
  );
}
