/** Where the program's maker hands out new versions: a signed word on the newest one, and its archive. */
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import express from 'express';
import { createAnswers, type ToldAnswers } from '../answers.ts';
import { closeServer, KEEPS_CONNECTIONS } from '../close-server.ts';
import { makeZip, type ZipFiles } from '../minecraft/zip.ts';

export interface PracticeReleases extends ToldAnswers {
  /** What the file `updates.json` of an installed copy holds. */
  updates: { feed: string; key: string };
  /** `change`: what the word on it says otherwise than is true. */
  publish(version: string, files: ZipFiles, change?: object): void;
  /** The paths that were asked for, oldest first. */
  requests: string[];
  close(): Promise<void>;
}

export async function startReleases(): Promise<PracticeReleases> {
  const { privateKey, publicKey } = generateKeyPairSync('ed25519');
  const requests: string[] = [];
  const { answer, answerAsTold } = createAnswers();
  let newest = {};
  let archive: Buffer | null = null;
  const app = express();
  const server = createServer(KEEPS_CONNECTIONS, app);

  app.use(({ path }, _response, next) => {
    requests.push(path);
    next();
  }, answerAsTold);
  app.get('/newest.json', (_request, response) => {
    const release = JSON.stringify(newest);
    response.json({ release, signature: sign(null, Buffer.from(release), privateKey).toString('base64') });
  });
  app.get('/archive.zip', (_request, response) => {
    response.type('application/zip').send(archive);
  });

  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(0, '127.0.0.1', resolve));
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const key = publicKey.export({ format: 'der', type: 'spki' }).toString('base64');
  return {
    updates: { feed: `${url}/newest.json`, key },
    publish(version, files, change = {}) {
      archive = makeZip(files);
      newest = {
        version,
        url: `${url}/archive.zip`,
        size: archive.length,
        sha256: createHash('sha256').update(archive).digest('hex'),
        run: 'src/shell/program.ts',
        ...change,
      };
    },
    answer,
    requests,
    close: () => closeServer(server),
  };
}
