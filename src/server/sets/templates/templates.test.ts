import { expect, test, vi } from 'vitest';
import type { Services } from '../../services.ts';
import { downloadTemplateAssets } from './assets.ts';
import { createTemplates } from './index.ts';

/** A set without any link to a template; nobody answers for the member site. */
function setWith({ filled = [] as string[], templateName = '' }) {
  const warn = vi.fn();
  const start = { isGivenUp: false, end() {} };
  const services = {
    config: { AUTH_TOKEN: 'token', MEMBER_SITE_URL: 'http://127.0.0.1:1' },
    db: { getActionSetById: () => ({ templateName }), getServerSpec: () => null, getSourceTemplateId: () => null },
    log: { warn },
    mcPool: { getManager: () => ({ serverDir: 'set', status: 'stopped', beginPendingStart: () => start }) },
    serverFolders: { mcDirHasFiles: (path: string) => filled.some((folder) => path.endsWith(folder)) },
  } as unknown as Services;
  return { services, warn };
}

test.each([
  ['', 0],
  ['サバイバル耐久', 1],
])('a game of the template "%s" that can’t be found begins with %i warnings', async (templateName, warnings) => {
  const { services, warn } = setWith({ templateName });
  expect(await createTemplates(services).ensureSetAssetsBeforeStart(1)).toBe(true);
  expect(warn).toHaveBeenCalledTimes(warnings);
});

test('a set that has all of its template is left alone without a word', async () => {
  const { services, warn } = setWith({ filled: ['world', 'plugins'] });
  const template = { id: '7', name: '', hasWorld: true, hasPlugins: true };
  await downloadTemplateAssets(services, 1, template, () => {});
  expect(warn).not.toHaveBeenCalled();

  const half = setWith({ filled: ['world'] });
  await expect(downloadTemplateAssets(half.services, 1, template, () => {})).rejects.toThrow();
  expect(half.warn.mock.calls[0]?.[1]).toContain('world=有 plugins=無');
});
