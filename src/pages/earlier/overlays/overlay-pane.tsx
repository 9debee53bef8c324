import type { ComponentType } from 'preact';
import { Empty, Guarded, type IconName, ListRow } from '../../editor/ui/index.ts';
import { Home } from './home.tsx';
import { MyScreen } from './my-screen/my-screen.tsx';
import { openedPlace, openPlace, type Place } from './places.ts';
import { RankingCard } from './ranking-card.tsx';

const PLACES: Readonly<Record<Place, { label: string; icon: IconName; view: ComponentType }>> = {
  home: { label: 'ホーム', icon: 'home', view: Home },
  gift: { label: 'ギフトランキング', icon: 'trophy', view: () => <RankingCard metric="gift" /> },
  like: { label: 'いいねランキング', icon: 'heart', view: () => <RankingCard metric="like" /> },
  myscreen: { label: 'マイ画面', icon: 'layout', view: MyScreen },
  collect: { label: '出席カレンダー', icon: 'calendar', view: Coming },
};

/** The overlays that look the same in every set. */
export function OverlayPane() {
  const { value: opened } = openedPlace;
  const { place: shown } = opened;
  const { label, view: View } = PLACES[shown];
  return (
    <div class="overlay-tab">
      <nav class="overlay-shelves">
        {(Object.keys(PLACES) as Place[]).map((place) => (
          <ListRow key={place} icon={PLACES[place].icon} current={place === shown} onPress={() => openPlace(place)}>
            {PLACES[place].label}
          </ListRow>
        ))}
      </nav>
      {/* One that is chosen again begins anew. */}
      <Guarded key={opened} name={label}>
        <View />
      </Guarded>
    </div>
  );
}

function Coming() {
  return <Empty icon="hourglass" text="この部品は準備中です。" />;
}
