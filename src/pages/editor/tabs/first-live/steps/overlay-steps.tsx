import type { ComponentChildren } from 'preact';
import { useEffect } from 'preact/hooks';
import { giftOf } from '../../../../../rules/editor/web-action.ts';
import { StreamAddress } from '../../../frame/stream-address.tsx';
import { setTopTab } from '../../../frame/tabs.ts';
import { RankingPreview, useGiftListFrame, useSmartBarFrame } from '../../../overlay/looks/index.ts';
import { KindPreview } from '../../../overlay/overlay-cards/index.ts';
import { findGift, knownGifts, loadGifts, TriggerPicture } from '../../../rules/gifts/index.ts';
import { ask, failureText } from '../../../saving/request.ts';
import { GameScreens } from '../../../sets/browser-games/index.ts';
import { currentSetId } from '../../../sets/my-sets/index.ts';
import { Button, Icon, type IconName, pcToast } from '../../../ui/index.ts';
import { Figure } from '../figure.tsx';
import { flowGameKind, flowMadeAct, isMadeSetOpen, madeSet } from '../made-set.ts';

/** What goes into the streaming software, and how. */

/** The gift list and the smart bar of the set in use, and the screen of a game in the browser: it is played there. */
export function SetOverlaysStep() {
  const what = isMadeSetOpen.value ? `作ったセット「${madeSet.value?.name}」` : '今使っているセット';
  return (
    <>
      <p>{`${what}の URL です。「コピー」を押して、配信ソフトに1つずつ貼ります。`}</p>
      <GameScreens />
      <Previews key={currentSetId.value} />
      <PasteStep />
      {flowGameKind.value !== 'mc' && <TestGift />}
    </>
  );
}

function Previews() {
  const list = useGiftListFrame();
  const bar = useSmartBarFrame();
  return (
    <>
      <section class="guide-overlay">
        <h4>ギフト一覧</h4>
        {list.frame}
        <StreamAddress button="コピー" />
      </section>
      <section class="guide-overlay">
        <h4>スマートバー</h4>
        {bar.frame}
        <StreamAddress query="?view=smart-bar" button="コピー" />
      </section>
    </>
  );
}

/** Goes the way of a real one to the screens that were just pasted. */
function TestGift() {
  useEffect(() => void loadGifts(), []);
  const rule = flowMadeAct.value;
  const giftName = (rule && giftOf(rule)) || 'Rose';
  const flowTestGift = async () => {
    const giftCoins = findGift(knownGifts.peek(), { giftName })?.coins ?? undefined;
    const answer = await ask('POST', '/api/web/test-send', { body: { kind: 'gift', giftName, giftCoins } });
    pcToast(answer.ok ? `「${giftName}」を1つ送りました（試し）` : failureText(answer, '送れませんでした'));
  };
  const effect = rule?.name ? `「${rule.name}」` : '動き';
  return (
    <section class="guide-test">
      <Button onPress={flowTestGift}>
        <TriggerPicture giftName={giftName} />
        {`${giftName}を1つ送ってみる`}
      </Button>
      <p>{`貼った画面に${effect}が出れば OK です。本物のギフトは飛びません（試しの送信）。`}</p>
    </section>
  );
}

const PREVIEW = { width: 800, height: 600 };

export function PickOverlaysStep() {
  return (
    <>
      <p>よく使われる3つです。出したい物の「URLをコピー」を押して、配信ソフトに貼ります。</p>
      <div class="guide-picks">
        <Pick
          icon="trophy"
          name="ギフトランキング"
          text="視聴者のギフト累計を上位N人でランキング表示"
          query="?view=ranking&metric=gift"
        >
          <RankingPreview metric="gift" {...PREVIEW} />
        </Pick>
        <Pick
          icon="comment"
          name="コメント流し"
          text="視聴者のコメントが、画面の右から左へ流れます。名前も一緒に出せます。"
          query="?view=comment-flow"
        >
          <KindPreview id="comment-flow" {...PREVIEW}>
            <Icon name="comment" />
          </KindPreview>
        </Pick>
        <Pick
          icon="target"
          name="ギフトの目標"
          text="配信中のギフト（コイン）の合計が、目標に向かってバーでたまっていきます。"
          query="?view=goal-gift"
        >
          <KindPreview id="goal-gift" {...PREVIEW}>
            <Icon name="target" />
          </KindPreview>
        </Pick>
      </div>
      <p>ほかの物は「オーバーレイのタブへ」から選べます。</p>
      <Button
        onPress={() => {
          setTopTab('overlay');
          scrollTo(0, 0);
        }}
      >
        オーバーレイのタブへ
      </Button>
    </>
  );
}

interface PickProps {
  icon: IconName;
  name: string;
  text: string;
  query: string;
  children: ComponentChildren;
}

function Pick({ icon, name: label, text, query, children }: PickProps) {
  return (
    <section class="guide-pick">
      {children}
      <h4>
        <Icon name={icon} />
        {label}
      </h4>
      <p>{text}</p>
      <StreamAddress query={query} />
    </section>
  );
}

export function PasteStep() {
  return (
    <>
      <Figure
        path="/guide/start-studio-add-link.webp"
        title="TikTok LIVE Studio にリンクを足す画面"
        caption="TikTok LIVE Studio：①左下の「ソースを追加」 → ②「リンク」 → ③「追加」"
      />
      <Figure
        path="/guide/start-studio-paste-url.webp"
        title="コピーした URL を貼る画面"
        caption="④リンクの欄にコピーした URL を貼り、⑤「ソースを追加」。OBS なら「ソース」の＋ →「ブラウザ」に貼ります。"
      />
    </>
  );
}
