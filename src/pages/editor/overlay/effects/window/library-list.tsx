import { useEffect, useRef } from 'preact/hooks';
import { Icon, Picture } from '../../../ui/index.ts';
import type { Medium } from '../records/items.ts';
import { library } from '../records/library.ts';

interface LibraryListProps {
  /** Only media of this kind. */
  kind?: string;
  onPick(medium: Medium): unknown;
}

/** Media that the member site has ready. */
export function LibraryList({ kind, onPick }: LibraryListProps) {
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => list.current?.scrollIntoView({ block: 'nearest' }), []);
  const media = library.value?.items.filter((medium) => !kind || medium.kind === kind) ?? [];
  return (
    <div ref={list} class="ready-media">
      {media.map((medium) => (
        <button key={medium.url} type="button" onClick={() => onPick(medium)}>
          <Picture address={medium.kind === 'image' ? medium.url : null}>
            <Icon name={medium.kind === 'sound' ? 'speaker' : 'film'} />
          </Picture>
          <span data-no-i18n>{medium.name}</span>
        </button>
      ))}
      {media.length === 0 && (
        <p class="field-note">{kind ? 'この種類の素材はまだありません。' : '素材はまだありません。'}</p>
      )}
    </div>
  );
}
