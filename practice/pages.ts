/**
 * All parts of the editor's pages in all their states, without a server or a live: `npx node practice/pages.ts`. They are
 * built at each request, so a reload shows what was changed.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import express from 'express';
import { bundleModules } from '../scripts/build-pages.ts';

const SOURCES = ['parts.tsx', 'parts.css'].map((name) => join(import.meta.dirname, 'pages', name));
/** Which no view of the editor shows. It brings half of the editor along, so it is built apart. */
const CHECKLIST = [
  join(import.meta.dirname, 'pages', 'checklist.tsx'),
  join(import.meta.dirname, '..', 'src', 'pages', 'editor', 'studio.css'),
];

const html = (lang: string, dir: string, script = '/editor/parts.js', sheet = '/editor/parts.css') => `<!doctype html>
<html lang="${lang}" dir="${dir}">
<meta charset="utf-8">
<title>Parts</title>
<link rel="stylesheet" href="${sheet}">
<script type="module" src="${script}"></script>
<body></body>
</html>`;

const FRAME = `<h1 style="color: #fff; font: 120px sans-serif">ギフト一覧</h1>
<script>onmessage = ({ data }) => { document.querySelector('h1').textContent = data.theme; };</script>`;

export interface PagesPractice {
  url: string;
  close(): void;
}

export async function startPagesPractice(port = 0): Promise<PagesPractice> {
  const app = express();
  app.get('/', (_req, res) => res.send(html('ja', 'ltr')));
  app.get('/rtl', (_req, res) => res.send(html('ar', 'rtl')));
  // Transparent, as an overlay is. It shows what it is told.
  app.get('/frame', (_req, res) => res.send(FRAME));
  app.get('/checklist', (_req, res) => res.send(html('ja', 'ltr', '/checklist/checklist.js', '/checklist/studio.css')));
  app.get('/api/web/sets', (_req, res) => res.json({ success: true, sets: [{ id: 1, name: 'サバイバル' }] }));
  app.get('/:page/:file', async ({ params: { page, file } }, res, next) => {
    const built = (await bundleModules(page === 'checklist' ? CHECKLIST : SOURCES)).get(`editor/${file}`);
    if (built) res.type(file).send(Buffer.from(built));
    else next();
  });

  const server = createServer(app);
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(port, '127.0.0.1', resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}

if (import.meta.main) {
  const { url } = await startPagesPractice(Number(process.env.QVR_PORT) || 0);
  console.log(`Parts: ${url}, from right to left: ${url}/rtl, the old checklist: ${url}/checklist`);
}
