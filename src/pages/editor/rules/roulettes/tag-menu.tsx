import type { WebRoulette } from '../../../../rules/editor/rules.ts';
import { Button, Icon, Menu, TickBox } from '../../ui/index.ts';
import { giftIn } from './roulette-list.ts';

interface RouletteTagsProps {
  /** The one gift that sets off the rule. */
  giftName: string;
  /** Those that gifts can be put into. */
  roulettes: readonly WebRoulette[];
  onToggle(roulette: WebRoulette, on: boolean): unknown;
  /** To the window in which roulettes are made. */
  onManage(): unknown;
}

/** The roulettes that a gift is in, which can be pressed to change that. */
export function RouletteTags({ giftName, roulettes, onToggle, onManage }: RouletteTagsProps) {
  const chosen = roulettes.filter((roulette) => giftIn(roulette, giftName) !== undefined);
  return (
    <Menu
      look="tag"
      title="ルーレットタグ（複数選択）"
      {...(roulettes.length === 0 && { label: 'ルーレット対象外' })}
      button={
        <>
          <Icon name="target" />
          {chosen.length > 0 ? (
            <span data-no-i18n>{chosen.map(({ name }) => name).join(', ')}</span>
          ) : (
            // Where there is nothing to choose, the sign alone leads to the roulettes.
            roulettes.length > 0 && <span>ルーレット対象外</span>
          )}
        </>
      }
    >
      {(close) => (
        <div class="roulette-menu">
          {roulettes.map((roulette) => (
            <div key={roulette.id} class="roulette-choice" data-no-i18n>
              <TickBox
                on={chosen.includes(roulette)}
                label={roulette.name}
                onChange={(on) => void onToggle(roulette, on)}
              />
              <span class="colour-dot" style={{ background: roulette.color }} />
            </div>
          ))}
          {roulettes.length === 0 && <p class="field-note">タグがありません（下のルーレット管理で作成）</p>}
          <Button
            kind="quiet"
            icon="target"
            onPress={() => {
              close();
              onManage();
            }}
          >
            ルーレット管理
          </Button>
        </div>
      )}
    </Menu>
  );
}
