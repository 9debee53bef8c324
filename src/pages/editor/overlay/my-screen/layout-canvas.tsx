import { effect, type ReadonlySignal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { mountEditor } from '../../../overlays/my-screen/index.ts';
import type { SavedRecord } from '../../saving/saved-record.ts';
import { isMyScreenShown } from './in-view.ts';
import { changeOf, type LayoutRecord, layoutIn, layoutRecord } from './layouts.ts';
import { pageOf, tellPages } from './part-pages.ts';

interface LayoutCanvasProps {
  slot: number;
  /** Another page than the editor's has its own records, and the program's own overlays as parts. */
  own?: { record: SavedRecord<LayoutRecord>; isShown: ReadonlySignal<boolean> };
}

/** The arrangement of a slot, to be changed. It has been read. */
export function LayoutCanvas({ slot, own }: LayoutCanvasProps) {
  const host = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const { record, isShown } = own ?? { record: layoutRecord(slot), isShown: isMyScreenShown };
    const stored = () => layoutIn(record.value.value ?? { aspect: '9:16' });
    const editor = mountEditor(host.current, stored(), {
      ...(!own && { addressOf: pageOf }),
      onSave(layout) {
        record.change(changeOf(shown, layout));
        shown = layout;
      },
    });
    if (!editor) return;
    let shown = editor.getState();
    const frames = () => host.current?.querySelectorAll('iframe') ?? [];
    const ends = [
      effect(() => {
        // A hidden page can't measure itself.
        if (!isShown.value) return;
        editor.show(stored());
        shown = editor.getState();
      }),
      effect(() => tellPages(frames())),
    ];
    return () => {
      for (const end of ends) end();
      editor.close();
    };
  }, [slot, own]);
  return (
    <div
      ref={host}
      onLoadCapture={({ target }) => {
        if (target instanceof HTMLIFrameElement) tellPages([target]);
      }}
    />
  );
}
