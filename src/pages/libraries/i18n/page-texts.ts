import { isJapanese } from './dictionary.ts';

/** Where people read something. An attribute is a node too, with a value like that of a text. */
type Place = Text | Attr;

/** Of all fields, these alone show a value that nobody typed. */
const BUTTONS = 'input:is([type="button"], [type="submit"])';
const ATTRIBUTES = ['title', 'placeholder', 'aria-label', 'alt', 'data-tip', 'value'];
const WITH_ATTRIBUTES = `[title], [placeholder], [aria-label], [alt], [data-tip], ${BUTTONS}`;

/** Nothing in these is translated. */
const CLOSED =
  '[data-no-i18n], script, style, textarea, noscript, code, pre, [contenteditable]:not([contenteditable="false"])';

/**
 * Gives the way to translate all texts of the page where they stand. From its first use on, texts that are added or
 * changed are translated before anybody sees them. The code that draws the page needn't know of it: it compares with
 * what it wrote last, so it leaves a translation alone until the text becomes another one, which is Japanese again.
 */
export function createPageTexts(find: (text: string) => string | null): () => void {
  /** What was written there, and the translation that took its place. */
  const translated = new WeakMap<Place, { source: string; translation: string }>();

  function translate(place: Place) {
    const text = place.nodeValue ?? '';
    const former = translated.get(place);
    const source = former?.translation === text ? former.source : text;
    if (!isJapanese(source) || isLeftAlone(place)) return;
    const found = find(place.parentElement?.getAttribute('data-i18n-key') ?? source);
    if (found === null) return;
    const start = source.length - source.trimStart().length;
    const translation = source.slice(0, start) + found + source.slice(source.trimEnd().length);
    translated.set(place, { source, translation });
    if (translation !== text) place.nodeValue = translation;
  }

  function translateAttribute(element: Element, name: string) {
    const place = element.getAttributeNode(name);
    if (place && (name !== 'value' || element.matches(BUTTONS))) translate(place);
  }

  function translateAll(root: Node) {
    if (root instanceof Element) {
      for (const element of [root, ...root.querySelectorAll(WITH_ATTRIBUTES)]) {
        for (const name of ATTRIBUTES) translateAttribute(element, name);
      }
    }
    const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
    if (root instanceof Text) translate(root);
    while (texts.nextNode()) translate(texts.currentNode as Text);
  }

  /** Looks away meanwhile, or it would see its own translations. */
  function whileUnwatched(work: () => void) {
    observer.disconnect();
    work();
    observer.observe(document, { subtree: true, childList: true, characterData: true, attributeFilter: ATTRIBUTES });
  }

  const observer = new MutationObserver((changes) => {
    whileUnwatched(() => {
      for (const { type, target, attributeName, addedNodes } of changes) {
        if (type === 'attributes') translateAttribute(target as Element, attributeName ?? '');
        else if (type === 'characterData') translate(target as Text);
        // What is gone again no longer stands in the element that says whether it is left alone.
        else for (const node of addedNodes) if (node.isConnected) translateAll(node);
      }
    });
  });

  return () => whileUnwatched(() => translateAll(document.documentElement));
}

function isLeftAlone(place: Place): boolean {
  if (place instanceof Text) return Boolean(place.parentElement?.closest(CLOSED));
  const element = place.ownerElement;
  return Boolean(element?.hasAttribute('data-no-i18n') || element?.parentElement?.closest(CLOSED));
}
