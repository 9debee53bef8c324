import { useComputed } from '@preact/signals';
import { useRef } from 'preact/hooks';
import { resolveActionImage } from '../media/index.ts';
import { Button, Icon, Picture } from '../ui/index.ts';
import type { RuleEditing } from './editing.ts';

/** What the overlays show for the rule. */
export function RulePicture({ editing }: { editing: RuleEditing }) {
  const chooser = useRef<HTMLInputElement>(null);
  const { value: image } = useComputed(() => editing.draft.value.image);
  return (
    <div class="field">
      <span class="field-label">アクション画像 (任意)</span>
      <div class="draft-picture">
        <button type="button" title="画像を選ぶ" aria-label="画像を選ぶ" onClick={() => chooser.current?.click()}>
          {editing.isBringing.value ? (
            <span class="ring" />
          ) : (
            <Picture address={resolveActionImage(image)}>
              <Icon name="plus" />
            </Picture>
          )}
        </button>
        <input
          ref={chooser}
          type="file"
          accept="image/*"
          hidden
          onChange={({ currentTarget }) => {
            const [file] = currentTarget.files ?? [];
            // Or the same one could not be chosen again.
            currentTarget.value = '';
            if (file) editing.bringPicture(file);
          }}
        />
        {(image || editing.isBringing.value) && (
          <Button kind="quiet" onPress={editing.clearPicture}>
            クリア
          </Button>
        )}
      </div>
    </div>
  );
}
