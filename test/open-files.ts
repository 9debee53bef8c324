import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { dirname } from 'node:path';

/**
 * A test's database is open until its process ends, and what is open can't be removed on Windows. There the test leaves
 * its folder behind, among the system's other temporary files.
 */
if (process.platform === 'win32') {
  const { rmSync } = fs;
  fs.rmSync = (path, options) => {
    try {
      rmSync(path, options);
    } catch (error) {
      if (dirname(String(path)) !== tmpdir()) throw error;
    }
  };
  syncBuiltinESMExports();
}
