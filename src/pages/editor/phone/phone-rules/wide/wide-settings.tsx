import { multiGameById } from '../../../boot.ts';
import { CopyAddress, NotedFields } from '../../../sets/game-settings/index.ts';
import { Button, CopyField, DragList } from '../../../ui/index.ts';
import { AboutRules, type RulesProps, WithoutPicture } from '../about-rules.tsx';
import { LookTab } from '../look-tab.tsx';
import { moveRule } from '../move-rule.ts';
import { openRule } from '../opened-rule.ts';
import { rulesField } from '../own-rules.ts';
import { type PhoneGame, playPhoneGame } from '../phone-game.ts';
import { WideRow } from './wide-row.tsx';

/** What viewers set off at the start, how the game looks at the end. */
export function WideSettings({ game, declaration, rules }: RulesProps) {
  const { settings = [] } = declaration;
  const values = game.record.value.value ?? {};
  const ofRules = rulesField(declaration);
  return (
    <div class="wide-settings">
      <section>
        {ofRules && (
          <>
            {ofRules.label && <h2>{ofRules.label}</h2>}
            <AboutRules game={game} declaration={declaration} rules={rules} />
            {rules.length === 0 && <p>ルールがありません</p>}
            <DragList items={rules} keyOf={({ key }) => key} onMove={(_, from, to) => moveRule(game, rules, from, to)}>
              {(rule, order) => <WideRow rule={rule} order={order} game={game} declaration={declaration} />}
            </DragList>
            <Button kind="main" icon="plus" onPress={() => openRule(game, null)}>
              ルールを追加
            </Button>
          </>
        )}
        <NotedFields
          fields={settings.filter(({ k, type, group }) => k && type !== 'rules' && !group)}
          declaration={declaration}
          values={values}
          onChange={game.record.change}
        />
        {ofRules && <WithoutPicture rules={rules} />}
      </section>
      <section>
        <LookTab game={game} declaration={declaration} values={values} />
        <Address game={game} />
      </section>
    </div>
  );
}

/** Masked where it says whose gifts the game gets: the phone's screen may be on stream. */
function Address({ game }: { game: PhoneGame }) {
  const { id, path, isMulti } = game.game;
  return (
    <section class="wide-address">
      <h2>スマホで開く</h2>
      {isMulti ? (
        <CopyField label="スマホで開くURL" button="URLをコピー" value={multiGameById(id)?.url ?? ''} />
      ) : (
        <CopyAddress path={path} label="スマホで開くURL" button="URLをコピー" />
      )}
      <Button icon="play" onPress={() => playPhoneGame(game)}>
        開く
      </Button>
    </section>
  );
}
