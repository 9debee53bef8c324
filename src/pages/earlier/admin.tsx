/** From here several streamers' accounts are run, and the Minecraft servers of all their sets. */
import { signal } from '@preact/signals';
import { render } from 'preact';
import { readGifts } from '../editor/rules/gifts/gift-list.ts';
import { showGiftRegion } from '../editor/rules/gifts/gift-region.ts';
import { GiftWindow } from '../editor/rules/gifts/window/index.ts';
import { Guarded, LinkButton, Questions, Toast } from '../editor/ui/index.ts';
import { followAccounts } from './admin/accounts.ts';
import { AccountsView } from './admin/accounts-view.tsx';
import { RuleWindow } from './admin/rule-window.tsx';
import { followServers, servers } from './admin/servers.ts';
import { ServersView } from './admin/servers-view.tsx';
import { PageHeader } from './page/header.tsx';
import { followLog, LogPanel } from './page/log.tsx';
import { leaveSignedOut } from './page/signed-out.ts';

/**
 * The keys name the tabs in the code; the words serve both as tab labels and as the names given to
 * Guarded.
 */
const TABS = { main: '配信者管理', mc: 'Minecraftサーバー' } as const;

const tab = signal<keyof typeof TABS>('main');

/**
 * The servers are read when their tab is first opened, not with the page. Once the store has left
 * 'unread', coming back to the tab starts no further read from here. peek looks at the state
 * without subscribing to it.
 */
function showPage(name: keyof typeof TABS) {
  tab.value = name;
  if (name === 'mc' && servers.state.peek().is === 'unread') void servers.read();
}

const NO_GIFT =
  'お探しのギフトがない場合は、一度ライブ配信に接続すると最新ギフト（コミュニティ・限定ギフト含む）が自動で追加されます。';

/**
 * Both tabs stay mounted and are only hidden, so a half-typed account form or an open log is still
 * there after a visit to the other tab.
 */
function AdminPage() {
  const { value: shown } = tab;
  return (
    <>
      <PageHeader title="Plumivo 管理画面" tabs={TABS} shown={shown} onChoose={showPage}>
        <LinkButton href="/logout">ログアウト</LinkButton>
      </PageHeader>
      <main class="frame-tab">
        <div hidden={shown !== 'main'}>
          <Guarded name={TABS.main}>
            <AccountsView />
          </Guarded>
          <LogPanel />
        </div>
        <div hidden={shown !== 'mc'}>
          <Guarded name={TABS.mc}>
            <ServersView />
          </Guarded>
        </div>
      </main>
      <RuleWindow />
      <GiftWindow load={readGifts} note={NO_GIFT} />
      <Questions />
      <Toast />
    </>
  );
}

document.title = 'Plumivo 管理画面';
// These calls stand outside the component, so they run once per page load and not at each drawing.
leaveSignedOut();
followLog();
followAccounts();
followServers();
render(<AdminPage />, document.body);
showGiftRegion('All');
// Nothing waits for the gifts: the page is already drawn while they load.
void readGifts();
