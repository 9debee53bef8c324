/** The streamer's first editor: one page for the live, the sets, their rules and their looks. */
import { render } from 'preact';
import { onServerEvent, sendCommand } from '../editor/frame/server-events.ts';
import { markRunningGames } from '../editor/live/connection/running-games.ts';
import { followCounters } from '../editor/live/counters/index.ts';
import { loadGifts } from '../editor/rules/gifts/index.ts';
import { ImageWindow } from '../editor/rules/media/image-window.tsx';
import { followRuleSounds } from '../editor/rules/media/rule-sounds.ts';
import { startRouletteSounds } from '../editor/rules/roulettes/roulette-sound.tsx';
import { saveOnLeaving } from '../editor/saving/save-gate.ts';
import { useKeptFocus } from '../editor/sets/my-sets/kept-focus.ts';
import { ShareCodeWindows } from '../editor/sets/my-sets/share-code-windows.tsx';
import { downloadedUpdate, followUpdates, UpdateBar } from '../editor/tabs/updates/index.tsx';
import { AccountButton } from './account/account-button.tsx';
import { followAccount } from './account/profile.ts';
import { RealPane } from './account/real-pane.tsx';
import { ReportWindow } from './account/report-window.tsx';
import { followGames } from './game-server/game-server.ts';
import { ConnectControl } from './live/connect-control.tsx';
import { followLive, isConnected } from './live/live.ts';
import { followLooks } from './looks/looks.ts';
import { OverlayPane } from './overlays/overlay-pane.tsx';
import { followRankings } from './overlays/rankings.ts';
import { followRelay } from './overlays/relay.tsx';
import { gameCategories } from './page/categories.ts';
import { Frame } from './page/frame.tsx';
import { appendLogLine, followLog } from './page/log.tsx';
import { leaveSignedOut } from './page/signed-out.ts';
import { currentSet, followStreamer, streamerData } from './page/streamer-data.ts';
import { followUndo } from './page/undo.ts';
import { ReadyMadeSide, ReadyMadeWindows, startReadyMade } from './ready-made/index.tsx';
import { loadPictures } from './rules/choose-picture.ts';
import { RuleSound } from './rules/rule-sound.tsx';
import { RuleGifts } from './rules/window/gifts.tsx';
import { RuleWindow } from './rules/window/rule-window.tsx';
import { followImports, ImportBanner } from './sets/import-banner.tsx';
import { SetView } from './sets/set-view.tsx';
import { SetsView } from './sets/sets-view.tsx';
import { importCode } from './sets/share-codes.ts';

/** The list of sets, or the one that is open. */
function GamePane() {
  const { value: set } = currentSet;
  useKeptFocus(set?.id ?? null);
  return set ? <SetView key={set.id} set={set} /> : <SetsView />;
}

function StreamerPage() {
  return (
    <>
      <Frame
        banners={
          <>
            <UpdateBar version={downloadedUpdate.value} isLive={() => isConnected.peek()} />
            <ImportBanner />
          </>
        }
        side={<ReadyMadeSide />}
        panes={{ overlay: <OverlayPane />, game: <GamePane />, real: <RealPane /> }}
      >
        <ConnectControl />
        <AccountButton />
      </Frame>
      <ReportWindow />
      <ReadyMadeWindows />
      <RuleWindow />
      <RuleGifts />
      <RuleSound />
      <ShareCodeWindows onTake={importCode} />
      <ImageWindow />
    </>
  );
}

/** The phone's run button, by way of the member site. */
function runForPhone() {
  onServerEvent('remoteExec', ({ actionId }) => {
    appendLogLine(`🌐 会員サイトから実行依頼を受信: actionId=${actionId}`);
    if (!actionId) return;
    const { value: data } = streamerData;
    if (data) sendCommand('manualExecute', { username: data.username, actionId });
    else appendLogLine('⚠️ 会員サイトからの実行: 画面データ未読込のため実行できません');
  });
}

leaveSignedOut();
followLog();
runForPhone();
followStreamer();
followLive();
followAccount();
followRuleSounds();
startRouletteSounds();
followUndo();
startReadyMade();
followLooks();
followRelay();
followRankings();
followCounters();
followUpdates();
followImports();
markRunningGames(() => (currentSet.value ? [] : (streamerData.value?.sets ?? [])), '');
followGames();
render(<StreamerPage />, document.body);
void loadGifts();
void gameCategories.read();
void loadPictures();
saveOnLeaving();
