/*
 * Draws the account menu from two sources: the profile store gives the ids and the email,
 * streamerData the username. Parts that hang on the profile stay blank until it is known; after
 * that, an empty id or email gets a word of its own.
 */
import { Face } from '../../editor/account/account-panel.tsx';
import { KeysBox } from '../../editor/devices/lamps/keys-box.tsx';
import { Button, Menu } from '../../editor/ui/index.ts';
import { streamerData } from '../page/streamer-data.ts';
import { IdsBox } from './ids-box.tsx';
import { profile } from './profile.ts';
import { openReport } from './report-window.tsx';

/** Behind the streamer's picture: who is signed in, the ids, and the keys of the lamps. */
export function AccountButton() {
  const { value: known } = profile.value;
  return (
    <Menu
      look="quiet"
      label="アカウント"
      button={
        <span class="account-button">
          <Face />
          {known && (known.tiktokId || '未設定')}
        </span>
      }
    >
      {(close) => (
        <div class="account-panel">
          <header class="account-head">
            <Face />
            <div>
              <strong>{streamerData.value?.username || '—'}</strong>
              <p>{known?.tiktokId && `@${known.tiktokId}`}</p>
              <p>{known && (known.email || '未ログイン')}</p>
            </div>
          </header>
          <IdsBox />
          <KeysBox />
          <footer class="account-foot">
            <Button
              kind="quiet"
              onPress={() => {
                // The menu goes first. openReport only sets a signal, and the window isn't drawn
                // inside this menu, so closing the menu doesn't take it away.
                close();
                openReport();
              }}
            >
              不具合を報告
            </Button>
          </footer>
        </div>
      )}
    </Menu>
  );
}
