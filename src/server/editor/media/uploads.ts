import { parse } from 'node:path';
import express, { type Express, type RequestHandler } from 'express';
import { askWeb, HttpRefusal } from '../../../common/ask-web.ts';
import { errorText } from '../../../common/error-text.ts';
import type { ActionSound } from '../../../rules/records.ts';
import { cutText } from '../../../rules/text.ts';
import { asRecord } from '../../../rules/values.ts';
import { jsonOf } from '../../lib/ask-site.ts';
import { formIn } from '../../lib/form.ts';
import { toldStatus } from '../../lib/http-error.ts';
import type { Services } from '../../services.ts';
import type { OpenSets } from '../open-sets.ts';
import type { ActionMedia } from './action-media.ts';

const LARGEST = 12 * 1024 * 1024;
/** For the form around the file. */
const FORM = 64 * 1024;
const LIMIT_MS = 30_000;

interface Upload {
  /** What the member site calls the file in its form. */
  field: string;
  types: readonly string[];
  /** For a file of another type. */
  wrongType: string;
  tooLarge: string;
  /** Keeps it here. Gives what the page gets. */
  keep(media: ActionMedia, file: File, bytes: Uint8Array, kind?: string): Promise<object>;
}

const UPLOADS: Readonly<Record<string, Upload>> = {
  '/api/web/overlay-image': {
    field: 'image',
    types: ['image/png', 'image/jpeg', 'image/gif', 'image/webp', 'image/svg+xml'],
    wrongType: 'png/jpg/gif/webp/svg のみ使えます',
    tooLarge: '画像は 12MB までです',
    keep: async (media, { type }, bytes, kind) => ({
      url: await media.keepFile(kind === 'background' ? kind : 'picture', type, bytes),
    }),
  },
  '/api/web/overlay-audio': {
    field: 'audio',
    types: ['audio/mpeg', 'audio/mp3', 'audio/wav', 'audio/x-wav', 'audio/wave'],
    wrongType: 'mp3/wav のみ使えます',
    tooLarge: '音声は 12MB までです',
    async keep(media, { type, name }, bytes) {
      const url = await media.keepFile('sound', type, bytes);
      const sound: ActionSound = { url, file: url, name: cutText(parse(name).name, 200), volume: 100, kind: 'local' };
      return { url, sound };
    },
  },
};

/** Pictures and sounds that the streamer brings along. The member site keeps them, or this machine while it isn't asked. */
export function mountUploads(
  app: Express,
  services: Pick<Services, 'config' | 'gate' | 'log'>,
  openSets: OpenSets,
  media: ActionMedia,
): void {
  const readForm = express.raw({ type: 'multipart/form-data', limit: LARGEST + FORM });
  for (const [path, { field, types, wrongType, tooLarge, keep }] of Object.entries(UPLOADS)) {
    const readFile: RequestHandler = (request, response, next) =>
      readForm(request, response, (error) => {
        if (!error || toldStatus(error) !== 413) return next(error);
        response.status(413).json({ error: 'too large', message: tooLarge });
      });
    app.post(path, services.gate.requireAuth, readFile, async (request, response) => {
      response.set('Cache-Control', 'no-store');
      const { file, kind } = await formIn(request.body, request.get('content-type'));
      if (!file) return response.status(400).json({ error: 'no file' });
      if (!types.includes(file.type)) return response.status(415).json({ error: 'unsupported', message: wrongType });
      if (file.size === 0) return response.status(415).json({ error: 'empty', message: 'ファイルが空です' });
      if (!openSets.isSiteMode()) {
        return response.json(await keep(media, file, new Uint8Array(await file.arrayBuffer()), kind));
      }

      const form = new FormData();
      form.set(field, file);
      if (kind) form.set('kind', kind);
      try {
        return response.json(await sendForm(services, path, form));
      } catch (error) {
        services.log.warn('web-relay', `POST ${path}: ${errorText(error)}`);
        const refusal = error instanceof HttpRefusal ? error : null;
        const { error: code = 'upload failed', message } = asRecord(jsonOf(refusal?.text ?? ''));
        return response.status(refusal && refusal.status >= 400 ? refusal.status : 502).json({ error: code, message });
      }
    });
  }
}

async function sendForm({ config }: Pick<Services, 'config'>, path: string, form: FormData): Promise<object> {
  const headers = { accept: 'application/json', authorization: `Bearer ${config.AUTH_TOKEN}` };
  const address = config.MEMBER_SITE_URL + path;
  return asRecord(jsonOf(await askWeb(address, { method: 'POST', headers, body: form, timeLimitMs: LIMIT_MS })));
}
