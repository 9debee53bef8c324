/**
 * Where the server process begins: what must be in place before its first module loads. The settings file adds to
 * the environment, which wins; the compile cache makes up for TypeScript that is read as it is.
 */
import { mkdirSync } from 'node:fs';
import { enableCompileCache, flushCompileCache } from 'node:module';
import { join } from 'node:path';

try {
  process.loadEnvFile();
} catch {
  // Few have one.
}
const { USER_DATA } = process.env;
if (USER_DATA) {
  mkdirSync(USER_DATA, { recursive: true });
  enableCompileCache(join(USER_DATA, 'compile-cache'));
}
await import('./index.ts');
flushCompileCache();
