/** An element with these properties, and what is in it. */
export function make<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<Omit<HTMLElementTagNameMap[Tag], 'style'>> = {},
  ...inside: (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  const element = Object.assign(document.createElement(tag), properties);
  element.append(...inside);
  return element;
}

/** Elements by key. Those that stay are kept where they are: a frame that is moved in its page loads anew. */
export function createKept<Shown extends Element>(parent: Element, create: (key: string) => Shown) {
  const shown = new Map<string, Shown>();
  return {
    elements: shown as ReadonlyMap<string, Shown>,
    /** Gives the element of each key. */
    keep(keys: readonly string[]): Shown[] {
      for (const [key, element] of shown) {
        if (keys.includes(key)) continue;
        element.remove();
        shown.delete(key);
      }
      return keys.map((key) => {
        let element = shown.get(key);
        if (!element) {
          element = create(key);
          shown.set(key, element);
          parent.append(element);
        }
        return element;
      });
    },
  };
}

/** Puts the picture and what stands beside it into the element. `onFit`: the picture has another size. Gives the way back. */
export function fillHost(host: HTMLElement, stage: HTMLElement, beside: HTMLElement[], onFit: () => void): () => void {
  const observer = new ResizeObserver(onFit);
  observer.observe(stage);
  host.classList.add('msed');
  host.replaceChildren(stage, make('div', { className: 'msed-side' }, ...beside));
  return () => {
    observer.disconnect();
    host.classList.remove('msed');
    host.replaceChildren();
  };
}
