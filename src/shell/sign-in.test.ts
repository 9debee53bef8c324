import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cleanUp, testFolder } from '../../test/server.ts';
import { createSignIn, type SignIn } from './sign-in.ts';

let path: string;
let signIn: SignIn;
const printed = vi.fn();

beforeEach(() => {
  const folder = testFolder();
  path = join(folder, 'device-token.json');
  signIn = createSignIn(folder);
  vi.spyOn(console, 'warn').mockImplementation(printed);
});

afterEach(async () => {
  vi.restoreAllMocks();
  printed.mockClear();
  await cleanUp();
});

test('a sign-in is kept unreadable and forgets the former account; a logout removes only the token', () => {
  writeFileSync(path, JSON.stringify({ token: 'plain from an older version', email: 'a@b.example', uiLang: 'en' }));
  expect(signIn.account()).toEqual({ token: 'plain from an older version', email: 'a@b.example', uiLang: 'en' });
  signIn.clearToken();
  expect(signIn.account()).toEqual({ token: '', email: 'a@b.example', uiLang: 'en' });

  signIn.saveTokenFromUrl('plumivo://any/path?x=1&token=se+cr%2Bet');
  expect(signIn.account()).toEqual({ token: 'se cr+et', email: '', uiLang: '' });
  expect(readFileSync(path, 'utf8')).not.toContain('se cr+et');
  signIn.clearToken();
  expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual({ savedAt: expect.any(String) });
});

test.each([
  'plumivo://auth',
  'plumivo://auth?token=',
  'plumivo://auth?token=hidden%00',
  'plumivo://auth:hidden/?token=hidden',
])('%s changes nothing and is not printed', (address) => {
  signIn.saveTokenFromUrl('plumivo://auth?token=first');
  signIn.saveTokenFromUrl(address);
  expect(signIn.account().token).toBe('first');
  expect(printed).toHaveBeenCalledOnce();
  expect(printed.mock.calls.flat().join()).not.toContain('hidden');
});

test.each(['', 'no json', 'null', '[1]', '{"token": 5}'])('a token file with "%s" counts as signed out', (content) => {
  writeFileSync(path, content);
  expect(signIn.account().token).toBe('');
  signIn.clearToken();
  expect(signIn.account().token).toBe('');
});

test('a token that cannot be written is told, and nothing else fails', () => {
  mkdirSync(path);
  signIn.saveTokenFromUrl('plumivo://auth?token=first');
  signIn.clearToken();
  expect(printed).toHaveBeenCalledTimes(2);
});
