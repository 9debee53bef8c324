import { Hero } from '../../editor/tabs/home/welcome/hero.tsx';
import { Button, Icon, type IconName } from '../../editor/ui/index.ts';
import { setTopTab } from '../page/tabs.ts';
import { openPlace } from './places.ts';

interface HomeCard {
  icon: IconName;
  colour: string;
  title: string;
  text: string;
  open(): void;
}

const toGame = () => setTopTab('game');

const CARDS: readonly HomeCard[] = [
  {
    icon: 'chart',
    colour: '#ff4fa3',
    title: '画面に演出を出す',
    text: 'ランキング・目標ゲージ・コメントの流れなどを、配信画面に重ねます。',
    open: () => openPlace('gift'),
  },
  {
    icon: 'gift',
    colour: '#f59e0b',
    title: 'ギフト演出を作る',
    text: 'このギフトが来たら何が起きるか（音・画像・ゲームの中の動き）を決めます。',
    open: toGame,
  },
  {
    icon: 'game',
    colour: '#34d399',
    title: 'マイクラ連動',
    text: 'ギフトでゾンビが湧く・回復が届く。PC 版アプリで動きます。',
    open: toGame,
  },
  {
    icon: 'layout',
    colour: '#3a8bff',
    title: 'スマートバー',
    text: '配信時間・コイン・いいねを、画面の上に1列で出します。',
    open: toGame,
  },
  {
    icon: 'calendar',
    colour: '#a871ff',
    title: '出席カレンダー',
    text: '毎日来てくれる人に、スタンプを押して見せます。',
    open: () => openPlace('collect'),
  },
];

/** What the page begins with: where to go for what. */
export function Home() {
  return (
    <div class="welcome">
      <Hero beside={null} />
      <section class="welcome-part">
        <h2>できること</h2>
        <p>カードを押すと、その画面へ移動します。</p>
        <div class="home-cards">
          {CARDS.map(({ icon, colour, title, text, open }) => (
            <button key={title} type="button" class="home-card" style={{ '--accent': colour }} onClick={open}>
              <Icon name={icon} />
              <strong>{title}</strong>
              <span>{text}</span>
            </button>
          ))}
        </div>
      </section>
      <section class="try-it">
        <div>
          <h2>まずは触ってみる</h2>
          <p>カードの「▶ テスト送信」で、演出の見え方をすぐ確認できます。</p>
        </div>
        <Button onPress={() => openPlace('gift')}>触ってみる</Button>
      </section>
    </div>
  );
}
