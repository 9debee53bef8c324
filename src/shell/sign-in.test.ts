import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startPracticeSite } from '../../practice/site.ts';
import { cleanUp, closeLater, testFolder } from '../../test/server.ts';
import { createSignIn, type SignIn } from './sign-in.ts';

let path: string;
let signIn: SignIn;
const printed = vi.fn();

beforeEach(() => {
  const folder = testFolder();
  path = join(folder, 'device-token.json');
  signIn = createSignIn(folder);
  vi.stubEnv('QVR_SITE_URL', 'http://127.0.0.1:9');
  vi.spyOn(console, 'warn').mockImplementation(printed);
});

afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
  printed.mockClear();
  await cleanUp();
});

test('a sign-in is kept unreadable and forgets the former account; a logout removes only the token', async () => {
  writeFileSync(path, JSON.stringify({ token: 'plain from an older version', email: 'a@b.example', uiLang: 'en' }));
  expect(signIn.account()).toEqual({ token: 'plain from an older version', email: 'a@b.example', uiLang: 'en' });
  signIn.clearToken();
  expect(signIn.account()).toEqual({ token: '', email: 'a@b.example', uiLang: 'en' });

  await signIn.saveTokenFromUrl('plumivo://any/path?x=1&token=se+cr%2Bet');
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
])('%s changes nothing and is not printed', async (address) => {
  await signIn.saveTokenFromUrl('plumivo://auth?token=first');
  await signIn.saveTokenFromUrl(address);
  expect(signIn.account().token).toBe('first');
  expect(printed).toHaveBeenCalledOnce();
  expect(printed.mock.calls.flat().join()).not.toContain('hidden');
});

test('a token that the member site refuses ends no login, and one that it takes, or says nothing of, does', async () => {
  const site = await startPracticeSite({ token: 'second' });
  closeLater(site);
  vi.stubEnv('QVR_SITE_URL', site.url);
  const after = async (token: string) => {
    await signIn.saveTokenFromUrl(`plumivo://auth?token=${token}`);
    return signIn.account().token;
  };
  // Without a login there is nothing to lose.
  expect(await after('first')).toBe('first');
  expect(await after('forged')).toBe('first');
  expect(await after('second')).toBe('second');
  site.answer('/api/overlay/token', { status: 503 });
  expect(await after('third')).toBe('third');
});

test('a sign-in that another start saves is heard from the first moment on', async () => {
  vi.useFakeTimers({ toFake: ['setInterval'] });
  const changed = vi.fn();
  signIn.onChange(changed);
  await createSignIn(dirname(path)).saveTokenFromUrl('plumivo://auth?token=first');
  vi.advanceTimersByTime(2_000);
  expect(changed).toHaveBeenCalledOnce();
  vi.advanceTimersByTime(10_000);
  expect(changed).toHaveBeenCalledOnce();
});

test.each(['', 'no json', 'null', '[1]', '{"token": 5}'])('a token file with "%s" counts as signed out', (content) => {
  writeFileSync(path, content);
  expect(signIn.account().token).toBe('');
  signIn.clearToken();
  expect(signIn.account().token).toBe('');
});

test('a token that cannot be written is told, and nothing else fails', async () => {
  mkdirSync(path);
  await signIn.saveTokenFromUrl('plumivo://auth?token=first');
  signIn.clearToken();
  expect(printed).toHaveBeenCalledTimes(2);
});
