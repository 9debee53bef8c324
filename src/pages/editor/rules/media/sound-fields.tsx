import { Segments, SliderRow } from '../../ui/index.ts';
import type { SoundEditing } from './sound-editing.ts';
import type { SOUND_LISTS } from './sound-lists.ts';

/** Where a sound comes from. */
export type SoundTab = 'own' | keyof typeof SOUND_LISTS;

interface SoundTabsProps {
  tab: SoundTab;
  onChange(tab: SoundTab): unknown;
  low?: boolean;
}

export function SoundTabs({ tab, onChange, low = false }: SoundTabsProps) {
  return (
    <Segments<SoundTab>
      low={low}
      label="音の選び方"
      value={tab}
      options={[
        { value: 'own', label: '自分で入れる', icon: 'export' },
        { value: 'popular', label: '人気の音', icon: 'fire' },
        { value: 'library', label: 'ライブラリ', icon: 'music' },
      ]}
      onChange={onChange}
    />
  );
}

export function SoundVolume({ editing }: { editing: SoundEditing }) {
  return (
    <SliderRow
      label="音量"
      unit="%"
      min={0}
      max={100}
      value={editing.draft.value.volume}
      onChange={(volume) => editing.change({ volume })}
    />
  );
}
