/** The bar of the site's phone page. It knows the editor's screens above it only by the names that they have on the window. */
import { showConnection } from './connection.ts';

interface Names {
  STUDIO_GUEST: boolean;
  __qvrGuestLogin(reason: string): void;
  __ttsOn(): boolean;
  __ttsSummary(): string;
  toggleTtsOn(): void;
  openTtsPanel(): void;
}

const editor = window as unknown as Names;
const orSignIn = (reason: string, action: () => void) => () =>
  editor.STUDIO_GUEST ? editor.__qvrGuestLogin(reason) : action();

const bar = document.querySelector('.phone-bar');

const BUTTONS: Readonly<Record<string, (() => void) | undefined>> = {
  ホーム: undefined,
  配信に接続: undefined,
  読み上げ: orSignIn('tts', () => editor.openTtsPanel()),
  プレイ: undefined,
};

for (const [name, press] of Object.entries(BUTTONS)) {
  const button = document.createElement('button');
  button.type = 'button';
  button.textContent = name;
  if (press) button.addEventListener('click', press);
  bar?.append(button);
  if (name === '配信に接続') showConnection(button);
}

/** The site's home: what the live is read with, and the switch. */
const home = document.getElementById('qvmHero');
if (home) {
  home.innerHTML = `<label class="qvm-ttsrow">
    <span class="tl"><b>読み上げ</b><span id="qvmTtsSum"></span></span><input type="checkbox" id="qvmTtsSw">
  </label>`;
  const toggle = document.getElementById('qvmTtsSw') as HTMLInputElement;
  const switchIt = orSignIn('tts', () => editor.toggleTtsOn());
  toggle.addEventListener('change', () => {
    // The editor says when it has.
    toggle.checked = !toggle.checked;
    switchIt();
  });
  editor.__ttsSummary();
}
