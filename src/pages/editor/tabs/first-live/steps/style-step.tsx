import { sitePicture } from '../../../frame/site-page.ts';
import { type IconName, Picture } from '../../../ui/index.ts';
import { ChoiceCard } from '../choice-card.tsx';
import { facts, flowPickStyle } from '../guide.ts';
import type { Style } from '../road.ts';

interface StyleCard {
  style: Style;
  label: string;
  text: string;
  icon: IconName;
  picture: string;
}

const FLOW_STYLES: readonly StyleCard[] = [
  {
    style: 'game',
    label: 'ゲームで遊ぶ',
    text: 'マイクラなど。ギフトでゲームが動く',
    icon: 'game',
    picture: '/guide/start-style-game.webp',
  },
  {
    style: 'overlay',
    label: '画面に演出を出す',
    text: '雑談・歌など。ランキングやギフトの演出',
    icon: 'desktop',
    picture: '/guide/start-style-overlay.webp',
  },
];

export function StyleStep() {
  const chosen = facts.value.style;
  return (
    <>
      <div class="guide-choices">
        {FLOW_STYLES.map(({ style, picture, ...card }) => (
          <ChoiceCard key={style} {...card} chosen={style === chosen} onPress={() => flowPickStyle(style)}>
            <Picture address={sitePicture(picture)} />
          </ChoiceCard>
        ))}
      </div>
      {chosen === 'game' && (
        <p>
          ゲーム配信は、オーバーレイ（ランキングなど）を貼らなくてもギフトが届きます。出したくなったら、あとから「オーバーレイ」タブで足せます。
        </p>
      )}
    </>
  );
}
