import type { ComponentType } from 'preact';
import { useEffect, useState } from 'preact/hooks';
import { place, signInFirst } from '../frame/place.ts';
import { setTopTab } from '../frame/tabs.ts';
import { isConnecting, isOnAir, live, returningSites } from '../live/connection/index.ts';
import { remember, rememberedList } from '../saving/browser-storage.ts';
import { loadSets, sets, setsState } from '../sets/my-sets/index.ts';
import { Badge, Button, Icon } from '../ui/index.ts';

/**
 * What a newcomer does before the first live, as it was before the guide in `first-live`: seven steps, of which the next one
 * is shown. No view of the editor has it any more; `practice/pages.ts` shows it.
 */

interface Step {
  title: string;
  text: string;
  /** The button that leads to where it is done. */
  way?: ComponentType;
  /** For what the page can see by itself. */
  isDone?(): boolean;
  /** The streamer can say that it is done: the page doesn't see it, or not from everywhere. */
  isManual?: true;
}

const ToGames = () => (
  <Button kind="main" onPress={() => setTopTab('game')}>
    ゲームを開く
  </Button>
);

/** What was ticked off is kept by its place in this list. */
const STEPS: readonly Step[] = [
  {
    title: 'アプリを入れる',
    text: 'Windows用のアプリをダウンロードして開きます。',
    way: () => (
      <a class="button button-main" href="/download">
        アプリをダウンロード
      </a>
    ),
    isDone: () => place.inProgram || place.inPhoneApp,
    isManual: true,
  },
  {
    title: 'ログインする',
    text: 'Google・Discord・メールアドレスのどれかでログインします。作ったものが保存されます。',
    way: () => (
      <Button kind="main" onPress={() => signInFirst('login')}>
        ログインする
      </Button>
    ),
    isDone: () => !place.isGuest,
  },
  {
    title: 'セットを作る',
    text: 'テンプレートから作ると、演出が入った状態で始められます。',
    way: ToGames,
    isDone: () => Boolean(sets.value?.length),
  },
  {
    title: 'Minecraftをつなぐ',
    text: 'アプリからサーバーを起動し、Minecraftの「サーバーアドレス」に localhost を入れて参加します。',
    way: ToGames,
    isManual: true,
  },
  {
    title: 'OBSに貼る',
    text: 'オーバーレイのURLをコピーして、OBSの「ブラウザ」ソースに貼り付けます。',
    way: () => (
      <Button kind="main" onPress={() => setTopTab('overlay')}>
        オーバーレイを開く
      </Button>
    ),
    isManual: true,
  },
  {
    title: 'TikTokにつなぐ',
    text: '画面右上のTikTok IDを入れて「接続」を押します。',
    isDone: () => isOnAir(live.value) || isConnecting(live.value) || returningSites(live.value).length > 0,
  },
  {
    title: 'テスト送信で確かめる',
    text: '本番前に偽ギフトを1個流して、演出の見え方を確かめます。',
    way: ToGames,
    isManual: true,
  },
];

const MARKS = 'qvr-guide-manual';

export function Checklist() {
  /** The steps that were ticked off by hand, the last one last. */
  const [marks, setMarks] = useState(() => rememberedList(MARKS));
  const [isWholeShown, showWhole] = useState(false);
  useEffect(() => {
    if (setsState.peek().is === 'unread') void loadSets();
  }, []);

  function keep(next: readonly unknown[]) {
    remember(MARKS, JSON.stringify(next));
    setMarks(next);
  }

  const done = STEPS.map(({ isDone }, index) => isDone?.() === true || marks.includes(index));
  const next = done.indexOf(false);
  return (
    <section class="guide">
      <NextStep step={STEPS[next]} onDone={() => keep([...marks, next])} />
      <footer class="guide-head">
        <span class="guide-place">{`${done.filter(Boolean).length} / ${STEPS.length} まで終わっています`}</span>
        <div class="guide-ways">
          {/* What the page sees by itself would count as done again at once. */}
          {marks.length > 0 && (
            <Button kind="quiet" onPress={() => keep(marks.slice(0, -1))}>
              ひとつ戻る
            </Button>
          )}
          <Button kind="quiet" onPress={() => showWhole(!isWholeShown)}>
            {isWholeShown ? '閉じる' : 'すべて見る'}
          </Button>
        </div>
      </footer>
      {isWholeShown &&
        STEPS.map(({ title, text }, index) => (
          <article key={title} class="guide-card">
            <h3>
              <span class="guide-number">{index + 1}</span>
              {title}
              {done[index] && <Badge icon="check">済み</Badge>}
            </h3>
            <p>{text}</p>
          </article>
        ))}
    </section>
  );
}

/** Without a step, all are done. */
function NextStep({ step, onDone }: { step: Step | undefined; onDone(): void }) {
  if (!step) {
    return (
      <article class="guide-card guide-finish">
        <Icon name="beginner" />
        <h3>全部終わっています</h3>
        <p>あとは配信するだけです。困ったときはこのページに戻ってきてください。</p>
      </article>
    );
  }
  const { title, text, way: Way, isManual } = step;
  return (
    <article class="guide-card">
      <span class="guide-place">次にやること</span>
      <h3>{title}</h3>
      <p>{text}</p>
      <div class="guide-test">
        {Way && <Way />}
        {isManual && (
          <Button presses="one" onPress={onDone}>
            できた
          </Button>
        )}
      </div>
    </article>
  );
}
