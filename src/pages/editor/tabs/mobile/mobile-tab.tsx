import { siteOrigin } from '../../boot.ts';
import { place } from '../../frame/place.ts';
import { overlayToken } from '../../frame/stream-address.tsx';
import { LogFold, LogHere } from '../../live/log/index.ts';
import { isSiteAway } from '../../saving/line.ts';
import { cardOfWebGame, GameOffer, webGames } from '../../sets/games/index.ts';
import { CopyField, Icon, Picture } from '../../ui/index.ts';
import { moreGames } from './more-games.ts';
import { SetList, type SetListProps } from './set-list.tsx';

/** Games that viewers play by gifting: the streamer shows them on the phone, or in the streaming software. */
export function MobileTab(props: SetListProps) {
  const More = moreGames.value;
  return (
    <div class="mobile-tab">
      <header class="mobile-head">
        <h1>スマホで遊ぶゲーム</h1>
        <p>スマホで開いて、その画面を配信に映すだけ。</p>
        <p class="mobile-note">
          <Icon name="headphones" />
          イヤホンをつけて配信するのがおすすめです（スピーカーだと音が二重に聞こえることがあります）
        </p>
        {/* Without the site nobody knows. */}
        {!overlayToken() && !isSiteAway.value && (
          <p class="mobile-note mobile-missing" role="status">
            <Icon name="info" />
            {place.inProgram ? '接続準備中...' : '先にアプリと連携してください（アプリを一度起動）'}
          </p>
        )}
      </header>
      {!place.onPhone && <WayToPhone />}
      <SetList {...props} />
      <section>
        <h2>ゲームを選ぶ</h2>
        <div class="games-grid">
          {webGames()
            .filter(({ isForScreens }) => !isForScreens)
            .map((game) => (
              <GameOffer key={game.id} card={cardOfWebGame(game)} badge="遊べます" />
            ))}
          {More && <More />}
        </div>
      </section>
      <div>
        <LogFold />
        {place.onPhone && <LogHere />}
      </div>
    </div>
  );
}

function WayToPhone() {
  return (
    <section class="mobile-way">
      <span class="mobile-qr" role="img" aria-label="スマホで開く QR コード">
        <Picture address="/m/qr.svg" />
      </span>
      <div>
        <h2>スマホで開く</h2>
        <p>スマホのカメラでこのコードを読み取ると、モバイルの画面がスマホで開きます。</p>
        <p>ゲームの設定・プレイはスマホから。</p>
        <CopyField label="スマホで開くURL" button="リンクをコピー" value={`${siteOrigin()}/m`} />
      </div>
    </section>
  );
}
