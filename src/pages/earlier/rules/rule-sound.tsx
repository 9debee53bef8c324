import { signal } from '@preact/signals';
import { webActionOf } from '../../../rules/editor/web-action.ts';
import type { Action, ActionSound } from '../../../rules/records.ts';
import type { SaveSound } from '../../editor/rules/media/sound-editing.ts';
import { SOUND_LISTS } from '../../editor/rules/media/sound-lists.ts';
import { SoundWindow } from '../../editor/rules/media/sound-window.tsx';
import { streamerData } from '../page/streamer-data.ts';
import { saveSound } from './operations.ts';
import { RULE_SOUNDS } from './sound-ways.ts';

const opened = signal<Action | null>(null);

export function openSound(rule: Action): void {
  opened.value = rule;
}

/** Is drawn once in the page. Which sound a rule has, chosen from its card. */
export function RuleSound() {
  const { value: rule } = opened;
  if (!rule) return null;
  return (
    <SoundWindow
      key={rule.id}
      sound={webActionOf(rule).sound}
      ways={RULE_SOUNDS}
      onSave={storeFor(rule)}
      onClose={() => {
        if (opened.value === rule) opened.value = null;
      }}
    />
  );
}

/** It may have been changed since the window was opened. */
function storeFor({ id, audio: before }: Action): SaveSound {
  return async (sound) => {
    const now = streamerData.value?.sets.flatMap(({ actions }) => actions).find((rule) => rule.id === id);
    // Deleted meanwhile, and its sound with it.
    if (!now) return true;
    if (!sound) return saveSound(now, null);
    const { url: address, name, volume } = sound;
    const isFile = /^(data:|\/action-files\/)/.test(address);
    const place = isFile ? { url: null, file: address } : { url: address, file: null };
    return saveSound(now, { ...place, name: name.slice(0, 100), volume, kind: kindOf(address, before) });
  };
}

/** Where it comes from. */
function kindOf(address: string, before: ActionSound | null): string {
  if (before && address === (before.url || before.file)) return before.kind || 'local';
  const isIn = ({ value }: (typeof SOUND_LISTS)['popular']) =>
    value.peek()?.items.some(({ url }) => url === address) ?? false;
  return isIn(SOUND_LISTS.popular) ? 'myinstants' : isIn(SOUND_LISTS.library) ? 'library' : 'local';
}
