import { expect, test } from 'vitest';
import { bundle, pageFiles } from '../../scripts/build-pages.ts';

/** Streaming software runs engines from Chromium 95 on. What they don't know, the browser of these tests does. */
const TOO_NEW = {
  js: /structuredClone|AbortSignal\.(?:timeout|any)|checkVisibility|\.findLast|\.to(?:Sorted|Reversed|Spliced)\(|:has\(|color-mix\(/g,
  css: /:has\(|@container|@layer|@starting-style|color-mix\(|[{;]\s*(?:translate|rotate|scale):|\d(?:[dsl]v|cq)(?:[hwib]|min|max)\b/g,
};

test('other hosts find the scripts by name, and old engines can run them', async () => {
  const files = await bundle(pageFiles().values());
  const cores = ['overlay', 'roulette', 'ranking', 'smartbar', 'theme'].flatMap((name) => [
    `${name}-core.js`,
    `${name}-core.css`,
  ]);
  const pages = ['gift-list', 'ranking', 'smart-bar'].map((name) => `${name}-page.js`);
  const texts = [...cores, ...pages, 'sample-people.js'].map(
    (name) => [name, new TextDecoder().decode(files.get(name))] as const,
  );
  for (const [name, text] of texts) {
    expect(text, name).not.toBe('');
    expect([name, text.match(name.endsWith('.js') ? TOO_NEW.js : TOO_NEW.css)]).toEqual([name, null]);
  }
});
