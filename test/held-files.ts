/**
 * A virus scanner that holds new files: `times` it still refuses one its place, or only those with this ending. It takes the
 * place of Node's own module:
 *
 *   vi.mock('node:fs', async (original) => (await import('PATH/test/held-files.ts')).withScanner(await original()));
 */
export const held = { times: 0, ending: '' };

export function withScanner(fs: typeof import('node:fs')) {
  return {
    ...fs,
    renameSync(from: string, to: string) {
      if (to.endsWith(held.ending) && held.times-- > 0) throw Object.assign(new Error('held'), { code: 'EPERM' });
      fs.renameSync(from, to);
    },
  };
}
