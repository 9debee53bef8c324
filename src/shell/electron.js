/**
 * `npx electron src/shell/electron.js` is the same program as main.js, in Electron's windows. They can be see-through and
 * stay out of recordings, so that here viewers can also set off the mosaic.
 */
import { readFileSync } from 'node:fs';
import { registerHooks } from 'node:module';
import { fileURLToPath } from 'node:url';
import { app } from 'electron';

if (!process.features.typescript) {
  const { transformSync } = await import('esbuild');
  registerHooks({
    load(url, context, next) {
      if (!url.endsWith('.ts')) return next(url, context);
      const { code } = transformSync(readFileSync(fileURLToPath(url), 'utf8'), { loader: 'ts', target: 'esnext' });
      return { format: 'module', source: code, shortCircuit: true };
    },
  });
}

// Node tells where this file lies, Electron only what was typed, and a browser starts sign-in links from a folder of its own.
process.argv[1] = import.meta.filename;

// The shell ends the program itself, once the games are saved.
app.on('window-all-closed', () => {});
app.on('before-quit', (event) => {
  event.preventDefault();
  process.emit('SIGTERM');
});

// Not waited for: Electron opens no window before this file has ended.
import('./main.js');
