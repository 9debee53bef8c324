import { expect, test } from 'vitest';
import { languageChoices } from '../language-select.tsx';
import { languageOf, voiceChoices } from './voices.ts';

const voice = (name: string, lang: string, rank = 2) => ({ name, lang, rank });
const VOICES = [
  voice('Ume', 'ja-JP'),
  voice('Rowan', 'en-US', 0),
  voice('Take', 'JA_jp', 0),
  voice('Klara', 'de-DE', 1),
  voice('Matsu', 'ja-JP', 0),
];
const rankOf = ({ name }: { name: string }) => VOICES.find((one) => one.name === name)?.rank ?? 2;

test.each([
  [
    '',
    ['自動（いちばん良い声）', 'おすすめ（自然な声）: ★ Matsu', 'おすすめ（自然な声）: ★ Take', 'パソコンの声: Ume'],
  ],
  ['de', ['自動（いちばん良い声）', 'ネットの声: Klara']],
  ['fr', ['自動（いちばん良い声）', 'この端末にはこの言葉の声がありません']],
  [
    'all',
    [
      '自動（いちばん良い声）',
      'おすすめ（自然な声）: ★ Matsu（ja-JP）',
      'おすすめ（自然な声）: ★ Rowan（en-US）',
      'おすすめ（自然な声）: ★ Take（JA_jp）',
      'ネットの声: Klara（de-DE）',
      'パソコンの声: Ume（ja-JP）',
    ],
  ],
])('the voices for the language "%s", the best first', (lang, shown) => {
  const choices = voiceChoices(VOICES, rankOf, { lang });
  expect(choices.map(({ group, label }) => (group ? `${group}: ${label}` : label))).toEqual(shown);
});

test('the languages are those of the voices and the chosen one', () => {
  const shown = (lang: string) =>
    languageChoices([...VOICES, voice('Aino', 'fi')].map(languageOf), { lang }).map(({ label }) => label);
  expect(shown('all')).toEqual(['日本語', '英語', 'ドイツ語', 'fi']);
  expect(shown('th')).toEqual(['日本語', '英語', 'ドイツ語', 'fi', 'タイ語']);
});
