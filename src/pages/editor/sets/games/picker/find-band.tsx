import { Icon, Picture } from '../../../ui/index.ts';
import { games } from '../catalogue.ts';
import { scrollToPicker } from './picker.tsx';

/** Above the sets: what else there is to play. */
export function FindBand() {
  const cards = games.value?.filter(({ tpls }) => tpls.length > 0) ?? [];
  return (
    <button type="button" class="games-band" onClick={scrollToPicker}>
      <span class="games-band-text">
        <strong>ゲームを探す</strong>
        <span>
          {cards.length > 0
            ? `ギフトで動くゲームが ${cards.length} 本。選ぶだけでアクションセットができます`
            : '新しいゲームを選んで、アクションセットを作ります'}
        </span>
      </span>
      <span class="games-fan">
        {cards
          .filter(({ cover }) => cover)
          .slice(0, 4)
          .map(({ key, cover }) => (
            <Picture key={key} address={cover} />
          ))}
      </span>
      <span class="games-band-way">
        ゲーム一覧へ
        <Icon name="down" />
      </span>
    </button>
  );
}
