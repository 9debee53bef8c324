import { useLayoutEffect, useRef, useState } from 'preact/hooks';

/** What a creator has written about a work or themselves. Some write a page: the rest of it comes with a press. */
export function Description({ text }: { text: string }) {
  const words = useRef<HTMLParagraphElement>(null);
  const [isOpen, setOpen] = useState(false);
  const [isCut, setCut] = useState(false);

  useLayoutEffect(() => {
    const { current: shown } = words;
    if (!shown || isOpen) return;
    const observer = new ResizeObserver(() => setCut(shown.scrollHeight > shown.clientHeight));
    observer.observe(shown);
    return () => observer.disconnect();
  }, [isOpen]);

  return (
    <div class="store-description">
      <p ref={words} class={isOpen ? undefined : 'store-cut'} data-no-i18n>
        {text}
      </p>
      {(isCut || isOpen) && (
        <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {isOpen ? '閉じる ▲' : '詳しく ▼'}
        </button>
      )}
    </div>
  );
}
