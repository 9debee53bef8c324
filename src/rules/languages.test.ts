import { expect, test } from 'vitest';
import { chooseLanguage, norm } from './languages.ts';

test.each([
  ['zh-Hans-CN', 'cn'],
  ['zh_SG', 'cn'],
  ['zh-Hant-TW', 'zh'],
  ['zh', 'zh'],
  ['fil-PH', 'tl'],
  ['nn-NO', 'nb'],
  ['pt-BR', 'pt'],
  ['EN', 'en'],
  ['eo', null],
  ['constructor', null],
  [undefined, null],
])('%s is the language %s', (tag, code) => {
  expect(norm(tag)).toBe(code);
});

const nothing = { forced: undefined, cookie: '', userAgent: 'Chrome', site: undefined, device: [] as string[] };

test.each([
  ['what the page demands', { forced: 'fr', cookie: 'qvr_lang=de' }, 'fr'],
  ['what was chosen on the page', { forced: 'xx', cookie: 'a=1; qvr_lang=de; b=2', site: 'ar', device: ['it'] }, 'de'],
  ['Japanese for a search engine', { userAgent: 'Mozilla/5.0 (Somebot/2.1)', site: 'ar' }, 'ja'],
  ["the account's language", { cookie: 'my_qvr_lang=de; qvr_lang=%E0%A4%A', site: 'ar', device: ['it'] }, 'ar'],
  ['the first known one of the device', { device: ['eo', 'nn-NO', 'it'] }, 'nb'],
  ['English for a device whose languages are all unknown', { device: ['eo'] }, 'en'],
  ['Japanese when nothing says anything', {}, 'ja'],
])('the page takes %s', (_, hints, code) => {
  expect(chooseLanguage({ ...nothing, ...hints })).toBe(code);
});
