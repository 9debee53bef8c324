import { expect, test, vi } from 'vitest';
import { setUpSigning } from '../platforms/tiktok/signing.ts';
import type { Services } from '../services.ts';
import { environmentForStrangers } from './strangers-environment.ts';

test('a game or the speech engine learns nothing that speaks in the name of the streamer', () => {
  vi.spyOn(console, 'log').mockReturnValue();
  const config = { AUTH_TOKEN: 'device-token', MEMBER_SITE_URL: 'https://site.example' };
  vi.stubEnv('AUTH_TOKEN', config.AUTH_TOKEN);
  vi.stubEnv('RCON_PASSWORD', 'device-token');
  vi.stubEnv('SIGN_API_URL', '');
  setUpSigning({ config, log: { addSecret() {} } } as unknown as Services, process.env);
  expect(process.env.SIGN_API_URL).toContain('device-token');
  const others = environmentForStrangers();
  expect(JSON.stringify(others)).not.toContain('device-token');
  expect(others.PATH).toBe(process.env.PATH);
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});
