/** The bar of the site's phone page. It knows the editor's screens above it only by the names that they have on the window. */
import { showConnection } from './connection.ts';

const bar = document.querySelector('.phone-bar');

for (const name of ['ホーム', '配信に接続', '読み上げ', 'プレイ']) {
  const button = document.createElement('button');
  button.type = 'button';
  button.textContent = name;
  bar?.append(button);
  if (name === '配信に接続') showConnection(button);
}
