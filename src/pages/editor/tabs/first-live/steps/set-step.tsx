import { useEffect, useRef } from 'preact/hooks';
import { GameOffer, games, gamesState, gpLoad } from '../../../sets/games/index.ts';
import { Button, Empty, Failed, Icon, Reading } from '../../../ui/index.ts';
import { Figure } from '../figure.tsx';
import { READ_MS } from '../guide.ts';
import { flowGameKind, flowMadeSet, flowOpenMade, flowTryMade, isMinecraft, madeSet } from '../made-set.ts';

/** A set is made and tried, and the guide stays in sight. */
export function SetStep() {
  if (flowGameKind.value === 'other') {
    return (
      <>
        <p>遊びたいゲームの「＋ このゲームで作る」を押します。ギフトごとの動きが入ったセットができます。</p>
        <Games />
        <Made />
      </>
    );
  }
  return (
    <>
      <p>1. 遊び方を選んで「＋ このゲームで作る」を押します。</p>
      <Games />
      <Made />
      <p>
        2. アプリでサーバーを起動し（ランプが緑）、マイクラ（Java版）の「マルチプレイ」でアドレス localhost
        のサーバーに入ります。
      </p>
      <Figure path="/guide/minecraft-join.webp" title="「マルチプレイ」からサーバーに入る画面" />
      <p>3. 作ったセットを開いて、演出の「実行」を押します。ゲームに変化が起きれば準備OKです。</p>
      <Figure path="/guide/mc-test-run.webp" title="演出の「実行」ボタン" />
    </>
  );
}

function Games() {
  if (gamesState.value.is === 'failed' && !games.value) {
    return <Failed text="ゲームの一覧を読み込めませんでした。通信を確認してください。" onRetry={gpLoad} />;
  }
  if (!games.value) return <Reading />;
  const isOther = flowGameKind.value === 'other';
  const cards = games.value.filter((card) => card.tpls.length > 0 && isMinecraft(card) !== isOther);
  if (cards.length === 0) return <Empty icon="game" text="いま始められるゲームはありません。" />;
  return (
    <div class="games-grid">
      {cards.map((card) => (
        <GameOffer key={card.key} card={card} label="このゲームで作る" onMade={flowMadeSet} />
      ))}
    </div>
  );
}

let lastShown: number | undefined;

function Made() {
  const { value: set } = madeSet;
  const block = useRef<HTMLElement>(null);
  const id = set?.id;
  useEffect(() => {
    if (id === lastShown) return;
    lastShown = id;
    // Below all the games it may be out of sight. Where the guide goes on by itself, it is gone by then.
    const timer = setTimeout(() => block.current?.scrollIntoView({ behavior: 'smooth', block: 'nearest' }), READ_MS);
    return () => clearTimeout(timer);
  }, [id]);
  if (!set) return null;
  return (
    <section ref={block} class="guide-made">
      <Icon name="ok" />
      <p>
        <strong>{`できました：「${set.name}」`}</strong>
        <span>あとから開くときは ゲームタブ → このセット です。</span>
      </p>
      <Button icon="play" onPress={flowTryMade}>
        試す
      </Button>
      <Button onPress={flowOpenMade}>開いて中身を見る →</Button>
    </section>
  );
}
