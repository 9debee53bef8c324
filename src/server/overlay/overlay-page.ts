const PAGES = new Map<unknown, string>([
  ['ranking', 'overlay-ranking.html'],
  ['smart-bar', 'overlay-smart-bar.html'],
]);

/** The file in `views/` for what an overlay's address asks to see: the gift list, unless it names another. */
export function overlayPageFile(view: unknown): string {
  return PAGES.get(view) ?? 'overlay-gift-list.html';
}

/**
 * The page as it is sent: `globals` are what its scripts find when they load, and each file is asked for by its version
 * (`public/versions.json`), for browser sources keep files for long.
 */
export function fillOverlayPage(
  html: string,
  globals: Readonly<Record<string, unknown>>,
  versions: Readonly<Record<string, string>>,
): string {
  const scripts = Object.entries(globals).map(([name, value]) => {
    // A viewer's name may hold "</script>".
    const json = JSON.stringify(value)?.replace(/</g, '\\u003c');
    return json === undefined ? '' : `<script>window.${name} = ${json};</script>`;
  });
  return html
    .replace(/(?<= (?:src|href)="\/)[\w-]+\.(?:js|css)(?=")/g, (file) => {
      const version = versions[file];
      return version ? `${file}?v=${version}` : file;
    })
    .replace(/<!--__(?:OVERLAY_BOOT|RANK_SETTINGS)__-->/, () => scripts.join(''));
}
