import type { RefObject } from 'preact';
import { useEffect, useRef } from 'preact/hooks';

/** Files can be dropped anywhere on the window that the element is in. While they are above it, it says so. */
export function useFileDrop(
  inside: RefObject<HTMLElement | null>,
  onDrop: (files: readonly File[], target: Element) => unknown,
): void {
  const newest = useRef(onDrop);
  newest.current = onDrop;
  useEffect(() => {
    const window = inside.current?.closest('dialog');
    if (!window) return;
    const controller = new AbortController();
    const { signal } = controller;
    const show = (isAbove: boolean) => window.toggleAttribute('data-dropping', isAbove);
    const listen = (name: 'dragover' | 'dragleave' | 'drop', heard: (event: DragEvent) => unknown) =>
      window.addEventListener(name, (event) => event.dataTransfer?.types.includes('Files') && heard(event), { signal });

    listen('dragover', (event) => {
      event.preventDefault();
      // Beside the window's box it is the page behind it.
      const isInside = event.target !== window;
      if (event.dataTransfer) event.dataTransfer.dropEffect = isInside ? 'copy' : 'none';
      show(isInside);
    });
    listen('dragleave', ({ relatedTarget }) => {
      if (!(relatedTarget instanceof Node) || !window.contains(relatedTarget)) show(false);
    });
    listen('drop', (event) => {
      event.preventDefault();
      show(false);
      const { target, dataTransfer } = event;
      if (target !== window && target instanceof Element) newest.current([...(dataTransfer?.files ?? [])], target);
    });
    return () => controller.abort();
  }, [inside]);
}
