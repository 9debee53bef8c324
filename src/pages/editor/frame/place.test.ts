import { afterEach, expect, test, vi } from 'vitest';
import { ANDROID_APP } from '../../../rules/release-names.ts';

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['its address says so', '?qvr_app=android', '', true],
  ['the app has opened it', '', `android-app://${ANDROID_APP}/`, true],
  ['another app has opened it', '', `android-app://${ANDROID_APP}.browser`, false],
])('a page knows that it is in the Android app when %s', async (_, search, referrer, inStoreApp) => {
  vi.resetModules();
  vi.stubGlobal('location', { search });
  vi.stubGlobal('document', { referrer, documentElement: { classList: { contains: () => false } } });
  const { place } = await import('./place.ts');
  expect(place.inStoreApp).toBe(inStoreApp);
});
