import { afterEach, expect, test, vi } from 'vitest';
import type { Services } from '../../services.ts';
import { setUpSigning } from './signing.ts';

afterEach(() => vi.restoreAllMocks());

test('the member site signs in the name of the device, whose token never shows', () => {
  const addSecret = vi.fn();
  const print = vi.spyOn(console, 'log').mockImplementation(() => {});
  const signingAddress = (AUTH_TOKEN: string, env: NodeJS.ProcessEnv = {}) => {
    const config = { AUTH_TOKEN, MEMBER_SITE_URL: 'https://site.example' };
    setUpSigning({ config, log: { addSecret } } as unknown as Services, env);
    return env.SIGN_API_URL;
  };
  expect(signingAddress('a/b+c')).toBe('https://site.example/sign/a%2Fb%2Bc');
  expect(addSecret.mock.calls).toEqual([['a%2Fb%2Bc']]);
  const elsewhere = { AUTH_API_BASE: 'https://sign.example//' };
  expect(signingAddress('a', elsewhere)).toBe('https://sign.example/sign/a');
  expect(signingAddress('')).toBeUndefined();
  expect(signingAddress('a/b+c', { QVR_SIGN_PROXY: '0' })).toBeUndefined();
  expect(print.mock.calls).toEqual([
    ['[sign] メンバーサイト経由で署名'],
    ['[sign] メンバーサイト経由で署名'],
    ['[sign] デバイストークンが無いため直接署名'],
    ['[sign] 代行は無効（QVR_SIGN_PROXY=0）＝従来どおり直接署名'],
  ]);
});
