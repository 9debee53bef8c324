import { editor, orSignIn } from './names.ts';

const MARKUP = `<label class="qvm-ttsrow">
  <span class="tl"><b>読み上げ</b><span id="qvmTtsSum"></span></span><input type="checkbox" id="qvmTtsSw">
</label>
<div id="phoneGuide"></div>
<h2 id="phonePicksHead">ピックアップ</h2>
<div id="phonePicks"></div>`;

/** The guide to the first live leads to the screens of the page itself: the games stand above its home. */
function goTo(screen: 'game' | 'stream') {
  if (screen === 'game') scrollTo({ top: 0, behavior: 'smooth' });
  else open(editor.__qvrCamUrl(), '_blank', 'noopener');
}

/** The site's home: how the live is read aloud, the way to the first live, and what is new. */
export function drawHome(): void {
  const home = document.getElementById('qvmHero');
  if (!home) return;
  home.innerHTML = MARKUP;
  const toggle = document.getElementById('qvmTtsSw') as HTMLInputElement;
  const switchIt = orSignIn('tts', () => editor.toggleTtsOn());
  toggle.addEventListener('change', () => {
    // The switch turns only when the editor says that it worked.
    toggle.checked = !toggle.checked;
    switchIt();
  });
  editor.__ttsSummary();

  const guide = document.getElementById('phoneGuide');
  if (guide) guide.innerHTML = editor.__qvrFlow.html();
  Object.assign(window, { __qvmGo: goTo });
  drawPicks();
  addEventListener('qvm-home', drawPicks);
}

function drawPicks() {
  const picks = document.getElementById('phonePicks');
  const { loaded, fresh, games } = editor.homeMobileRows();
  if (!picks || !loaded) return;
  // What is new may be popular too.
  const tiles = new Map([...fresh, ...games].map((tile) => [tile.key, tile]));
  picks.replaceChildren(
    ...[...tiles.values()].slice(0, 8).map(({ key, name, img }) => {
      const tile = document.createElement('button');
      tile.type = 'button';
      tile.innerHTML = `${img ? '<img alt="" loading="lazy">' : ''}<span>${editor.jaWbr(name)}</span>`;
      tile.querySelector('img')?.setAttribute('src', img ?? '');
      tile.onclick = () => editor.homePickOpen(key);
      return tile;
    }),
  );
}
