import { boot } from '../../../boot.ts';
import { place, signInFirst } from '../../../frame/place.ts';
import type { IconName } from '../../../ui/index.ts';
import { ChoiceCard } from '../choice-card.tsx';

interface Pick {
  /** As the site's page around us knows the screen. */
  key: 'game' | 'stream';
  label: string;
  text: string;
  icon: IconName;
  isOffered: boolean;
}

const PICKS: readonly Pick[] = [
  {
    key: 'game',
    label: 'ギフトでゲームを遊ぶ',
    text: 'スマホだけで始められる',
    icon: 'game',
    isOffered: boot.STUDIO_MOBILE_TAB,
  },
  {
    key: 'stream',
    label: 'スマホで配信する',
    text: 'カメラの上にランキングや瓶を重ねる',
    icon: 'phone',
    isOffered: boot.STUDIO_ALT_STAGE,
  },
];

/** What a phone is good for. The screens are the site's own. */
export function PhonePicks() {
  return (
    <div class="guide-choices">
      {PICKS.map(({ key, label, text, icon, isOffered }) => {
        const isForMembers = !isOffered && key === 'stream' && place.isGuest;
        return (
          <ChoiceCard
            key={key}
            label={label}
            text={isOffered || isForMembers ? text : '準備中＝もうすぐ使えます'}
            icon={icon}
            disabled={!isOffered && !isForMembers}
            onPress={() => (isForMembers ? signInFirst('cam') : openScreen(key))}
          />
        );
      })}
    </div>
  );
}

function openScreen(key: Pick['key']) {
  const { __qvmGo: go } = window as { __qvmGo?: (key: string) => unknown };
  go?.(key);
}
