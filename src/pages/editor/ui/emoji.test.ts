import { expect, test } from 'vitest';
import { splitEmoji } from './emoji.tsx';

/** Icons in brackets. */
const drawn = (text: string) =>
  splitEmoji(text)
    .map((piece) => (typeof piece === 'string' ? piece : `[${piece.icon}]`))
    .join('');

test.each([
  ['', ''],
  ['✅ 保存しました', '[ok]保存しました'],
  ['⚠️ 接続できません', '[warn]接続できません'],
  ['❤ と ❤️ と', '[heart]と [heart]と'],
  // One space belongs to the emoji, of either kind.
  ['🎁  二つ', '[gift] 二つ'],
  ['🎁\u00a0一つ', '[gift]一つ'],
  // Plain characters of the texts, with what follows them.
  ['★ ☆ ✓ ✕ ※ →', '★ ☆ ✓ ✕ ※ →'],
  // Pictures without a drawing of their own, also joined ones.
  ['🦄 と 🦄\u200d🦄', '[sparkles]と [sparkles]\u200d[sparkles]'],
  ['<b>🔥</b>', '<b>[fire]</b>'],
])('%j is drawn as %j', (text, expected) => {
  expect(drawn(text)).toBe(expected);
});
