import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { ownCertificate } from '../../practice/certificate.ts';
import { closeServer } from '../../practice/close-server.ts';
import { cleanUp, testFolder } from '../../test/server.ts';
import { startServerChild } from './server-child.ts';

afterEach(cleanUp);

// Elsewhere the system's store is no file that a test could bring along.
test.runIf(process.platform === 'linux')(
  'the server gets through a virus scanner, and has time on a slow line',
  async () => {
    const userDataDir = testFolder();
    const scanner = ownCertificate();
    const proxy = createServer(scanner, (_request, response) => response.end());
    await once(proxy.listen(0), 'listening');
    onTestFinished(() => closeServer(proxy));
    vi.stubEnv('SSL_CERT_FILE', join(userDataDir, 'scanner.pem'));
    onTestFinished(() => void vi.unstubAllEnvs());
    writeFileSync(join(userDataDir, 'scanner.pem'), scanner.cert);
    const serverFile = join(userDataDir, 'server.cjs');
    const address = `https://localhost:${(proxy.address() as AddressInfo).port}`;
    writeFileSync(
      serverFile,
      `const limitMs = require('node:net').getDefaultAutoSelectFamilyAttemptTimeout();
    fetch('${address}').then(({ status }) => process.send({ status, limitMs }), ({ cause }) => process.send(cause.code));`,
    );
    const said = await new Promise((onMessage) => {
      const account = { token: '', email: '', uiLang: '' };
      const programDir = userDataDir;
      startServerChild({ serverFile, programDir, userDataDir, account, stopLimitMs: 1000, onMessage, onLost() {} });
    });
    expect(said).toEqual({ status: 200, limitMs: 1000 });
  },
);
