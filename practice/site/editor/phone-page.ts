/*
 * Serves the phone version of the editor and the two files of its bar. The page's fixed parts are
 * joined once at mounting, and each request fills in its boot settings.
 */
import { join } from 'node:path';
import type { Request, Router } from 'express';
import { bundleModules } from '../../../scripts/build-pages.ts';
import type { BootSettings } from '../../../src/rules/editor/page.ts';
import { fillPage } from '../../../src/server/lib/page.ts';
import { STAND_IN_SCRIPTS } from './stand-ins.ts';

const BAR = ['phone-bar.tsx', 'phone-bar.css'].map((name) =>
  join(import.meta.dirname, '..', '..', 'pages', 'phone', name),
);

/** The editor's screens for phones, and a bar of the site's own. */
const PAGE = `<!doctype html>
<html lang="ja" class="qvm">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1, viewport-fit=cover">
<title>Plumivo</title>
<link rel="icon" href="/Plumivo.png">
<link rel="stylesheet" href="/editor/studio.css">
<link rel="stylesheet" href="/editor/studio-phone.css">
<link rel="stylesheet" href="/phone-bar.css">
<!--__BOOT__-->
${STAND_IN_SCRIPTS}
<script type="module" src="/editor/studio-phone.js"></script>
<script type="module" src="/phone-bar.js"></script>
</head>
<body>
<div id="topMobilePane"></div>
<section id="qvmHero"></section>
<nav class="phone-bar"></nav>
</body>
</html>`;

/** `scripts`: the last elements of its body. */
export function mountPhonePage(open: Router, bootOf: (request: Request) => BootSettings, scripts: string): void {
  // A function as replacement keeps the scripts as they are; in a plain string, signs such as $&
  // would be taken as patterns.
  const page = PAGE.replace('</body>', () => `${scripts}</body>`);
  open.get('/m', (request, response) => {
    response.set('cache-control', 'no-store').send(fillPage(page, { ...bootOf(request) }, {}));
  });

  // Built on the first request and then kept for this mount.
  let built: ReturnType<typeof bundleModules> | undefined;
  open.get('/phone-bar.:type', async ({ params: { type } }, response) => {
    built ??= bundleModules(BAR);
    // The bundle names its files with a folder that the address lacks: /phone-bar.css is
    // editor/phone-bar.css. Another ending gets an empty answer.
    response.type(type).send(Buffer.from((await built).get(`editor/phone-bar.${type}`) ?? ''));
  });
}
