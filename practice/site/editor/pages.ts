/*
 * Serves the desktop editor to members and guests, together with the scripts and styles that it
 * loads. bootOf works out the settings for each request from the visitor's cookie and the current
 * data, and the phone page gets the same function. The page is put together anew for each request,
 * while the bundles are built once, on the first request for a file.
 */
import { join } from 'node:path';
import type { Request, Router } from 'express';
import { bundleModules, bundleSitePages } from '../../../scripts/build-pages.ts';
import type { MultiGame } from '../../../src/rules/editor/games.ts';
import type { BootSettings } from '../../../src/rules/editor/page.ts';
import { asList } from '../../../src/rules/values.ts';
import { featureSettings, readEditor } from '../../../src/server/lib/editor-page.ts';
import { languageScripts } from '../../../src/server/lib/language-scripts.ts';
import { signInAddress } from '../account/sign-in-page.ts';
import type { StreamerData } from '../data/streamer-data.ts';
import { DECLARATIONS } from '../games/browser-games/declarations.ts';
import { GUEST_TOKEN, TOKEN } from '../overlays/overlay-pages.ts';
import { REAL_PROJECTS } from '../sets/real-projects.ts';
import { isPartner } from '../store/index.ts';
import { mountPhonePage } from './phone-page.ts';
import { STAND_IN_FILES, STAND_IN_SCRIPTS, scriptsOf } from './stand-ins.ts';
import { visitorOf } from './visitor.ts';

const ROOT = join(import.meta.dirname, '..', '..', '..');
/** The browser's own language, or the one that was chosen in it. */
const LANGUAGES = languageScripts({ CHOSEN_LANG: '', PROGRAM_DIR: ROOT });

/** What only the site's pages load. Its tabs come before the editor starts. */
const OWN = `<link rel="stylesheet" href="/editor/studio-site.css">${STAND_IN_SCRIPTS}${scriptsOf(['studio-site'])}`;
/**
 * Kept apart from OWN because they have to stand before the studio-web script, where the page
 * handler puts them.
 */
const OWN_TABS = scriptsOf(['studio-site-tabs']);
/** They lead back to the page on which they stand, and speak as the browser does. */
const otherWays = (request: Request) =>
  ['Apple', 'Discord']
    .map((name) => {
      // The path is encoded, so that its own special characters can't be read as part of this
      // address.
      const address = `/auth/${name.toLowerCase()}?returnTo=${encodeURIComponent(request.path)}`;
      const label = request.acceptsLanguages('en', 'ja') === 'ja' ? `${name}でログイン` : `Log in with ${name}`;
      return `<a class="button button-normal" href="${address}">${label}</a>`;
    })
    .join('');

/** The same for all sites of the process. */
let built: Promise<Map<string, Uint8Array>> | undefined;

/** The editor as the streamer opens it at the site, in any browser. */
export function mountEditorPages(open: Router, data: StreamerData, token: string, games: readonly MultiGame[]): void {
  // The launch address, made from the token, and the profile go to members only; a guest's page
  // doesn't even have the fields. Features count as on only when they are exactly true.
  const bootOf = (request: Request): BootSettings => {
    const isGuest = visitorOf(request.get('cookie'), token) !== 'member';
    return {
      __WE_USERNAME: '',
      STUDIO_GUEST: isGuest,
      STUDIO_LX: otherWays(request),
      STUDIO_REAL: REAL_PROJECTS,
      ...(!isGuest && {
        STUDIO_APP_LAUNCH: signInAddress(token),
        STUDIO_ME: {
          email: 'practice@example.com',
          tiktokId: String(data.account('profile').tiktokId ?? ''),
          avatarUrl: '',
        },
      }),
      STUDIO_OT: isGuest ? GUEST_TOKEN : TOKEN,
      STUDIO_GIFT_REGION: 'JP',
      ...featureSettings((feature) => data.features[feature] === true),
      STUDIO_PARTNER_IN: isPartner(data),
      STUDIO_NEW_OVERLAYS: true,
      STUDIO_WEB_GAMES: asList(data.features.webGames).map(String),
      STUDIO_GAME_FRAME: Object.keys(DECLARATIONS),
      STUDIO_MULTI_GAMES: games,
      STUDIO_ROBLOX: true,
      __QVR_AV: { 'gift-list-core.js': 'practice' },
    };
  };
  open.get('/', (request, response) => {
    // The pattern is a lookahead and matches no text of its own: the tabs go in front of the first
    // studio-web script, and nothing is replaced. no-store matters because the same address gives
    // guests and members different pages.
    const page = readEditor(ROOT, bootOf(request), OWN + LANGUAGES).replace(/(?=<script [^>]*studio-web)/, OWN_TABS);
    response.set('cache-control', 'no-store').send(page);
  });
  mountPhonePage(open, bootOf, LANGUAGES);

  open.get('/Plumivo.png', (_request, response) => response.sendFile(join(ROOT, 'views', 'Plumivo.png')));

  open.get('/editor/:file', async ({ params: { file } }, response, next) => {
    built ??= Promise.all([bundleSitePages(), bundleModules(STAND_IN_FILES)]).then(
      (parts) => new Map(parts.flatMap((files) => [...files])),
    );
    // The keys carry the folder: studio.css is found as editor/studio.css. Names that are not in
    // the bundles go on to the next handler.
    const contents = (await built).get(`editor/${file}`);
    if (contents) response.type(file).send(Buffer.from(contents));
    else next();
  });
}
