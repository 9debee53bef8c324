import { effect } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { mountEditor } from '../../overlays/my-screen/index.ts';
import { isMyScreenShown } from './in-view.ts';
import { changeOf, layoutIn, layoutRecord } from './layouts.ts';
import { pageOf, tellPages } from './part-pages.ts';

/** The arrangement of a slot, to be changed. It has been read. */
export function LayoutCanvas({ slot }: { slot: number }) {
  const host = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const record = layoutRecord(slot);
    const stored = () => layoutIn(record.value.value ?? { aspect: '9:16' });
    const editor = mountEditor(host.current, stored(), {
      addressOf: pageOf,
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
        if (!isMyScreenShown.value) return;
        editor.show(stored());
        shown = editor.getState();
      }),
      effect(() => tellPages(frames())),
    ];
    return () => {
      for (const end of ends) end();
      editor.close();
    };
  }, [slot]);
  return (
    <div
      ref={host}
      onLoadCapture={({ target }) => {
        if (target instanceof HTMLIFrameElement) tellPages([target]);
      }}
    />
  );
}
