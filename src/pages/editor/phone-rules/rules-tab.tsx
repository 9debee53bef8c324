import { signal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import type { GameDeclaration, GameField } from '../../../rules/editor/browser-games.ts';
import { textOf } from '../../../rules/text.ts';
import { Field } from '../game-settings/index.ts';
import { knownGifts, loadGifts } from '../gifts/index.ts';
import { Button, Icon } from '../ui/index.ts';
import { Fallback } from './fallback.tsx';
import { openRule, refuseLocked } from './opened-rule.ts';
import type { PhoneGame } from './phone-game.ts';
import type { PhoneRule } from './rule-changes.ts';
import { giftPictureOf, OrderedRow, RuleRow } from './rule-row.tsx';

interface RulesTabProps {
  game: PhoneGame;
  declaration: GameDeclaration;
  rules: readonly PhoneRule[];
}

const isOrdering = signal(false);
const order = (isOn: boolean) => {
  isOrdering.value = isOn;
};

/** What viewers do, and what it sets off in the game. */
export function RulesTab({ game, declaration, rules }: RulesTabProps) {
  const { settings = [] } = declaration;
  const values = game.record.value.value ?? {};
  const loose = settings.filter(({ k, type, group }) => k && type !== 'rules' && !group);
  const change =
    ({ k = '' }: GameField) =>
    (value: unknown) =>
      game.record.change({ [k]: value });
  const needsGifts = rules.some(({ trigger }) => trigger?.type === 'gift');
  useEffect(() => {
    if (needsGifts) void loadGifts();
  }, [needsGifts]);
  useEffect(() => () => order(false), []);

  const move = (from: number, to: number) => {
    const [rule, other] = [rules[from], rules[to]];
    if (!rule || !other || refuseLocked(rule) || refuseLocked(other)) return;
    const above = to < from ? other.key : (rules[to + 1]?.key ?? null);
    game.rules.change({ is: 'moved', key: rule.key, above });
  };
  return (
    <section class="phone-rules">
      <About rules={rules} />
      <header>
        <p>{isOrdering.value ? '上にあるほど先に見ます。↑↓ で動かします' : '押すと編集できます'}</p>
        <Button kind="quiet" onPress={() => order(!isOrdering.value)}>
          {isOrdering.value ? '完了' : '並べ替え'}
        </Button>
      </header>
      {rules.length === 0 && <p class="phone-rules-none">ルールがありません</p>}
      {rules.map((rule, at) =>
        isOrdering.value ? (
          <OrderedRow
            key={rule.key}
            rule={rule}
            declaration={declaration}
            at={at}
            isLast={at === rules.length - 1}
            onMove={(way) => move(at, at + way)}
          />
        ) : (
          <RuleRow key={rule.key} rule={rule} game={game} declaration={declaration} />
        ),
      )}
      {!isOrdering.value && (
        <>
          {loose
            .filter(({ type }) => type === 'effect')
            .map((field) => (
              <Fallback
                key={field.k}
                field={field}
                declaration={declaration}
                game={game.game}
                value={textOf(values[field.k ?? ''] ?? field.def ?? '')}
                onChange={change(field)}
              />
            ))}
          <Button kind="main" icon="plus" onPress={() => openRule(game, null)}>
            ルールを追加
          </Button>
        </>
      )}
      {loose
        .filter(({ type }) => type !== 'effect')
        .map((field) => (
          <div key={field.k} class="game-field">
            <Field
              declaration={declaration}
              field={field}
              value={values[field.k ?? ''] ?? field.def}
              onChange={change(field)}
            />
            {field.note && <p class="field-note">{field.note}</p>}
          </div>
        ))}
      <WithoutPicture rules={rules} />
    </section>
  );
}

function About({ rules }: Pick<RulesTabProps, 'rules'>) {
  return (
    <>
      <p class="phone-rules-about">
        <span>視聴者から何が来たら、ゲームで何が起きるか。</span>
        <span>当たった行は全部起きます。鍵の印の行はパソコンのゲームタブで直します。</span>
        <span class="phone-sides">
          <span class="side-as">▲お助け</span>
          <span class="side-sb">▼妨害</span>
        </span>
      </p>
      {rules.some(({ trigger }) => trigger?.type === 'coin') && (
        <p class="phone-rules-about">
          コインはギフト1個の値段で見ます（1コインを100個まとめて投げても「100コイン」にはなりません）。
        </p>
      )}
    </>
  );
}

/** The game isn't signed in, and shows only what the rule has with it. */
function WithoutPicture({ rules }: Pick<RulesTabProps, 'rules'>) {
  const known = knownGifts.value;
  const names = rules.flatMap(({ trigger, image }) =>
    trigger?.type === 'gift' && !image && !giftPictureOf(trigger, known) ? trigger.giftName || '(名前なし)' : [],
  );
  if (names.length === 0) return null;
  return (
    <p class="phone-missing">
      <Icon name="warn" />
      <span>
        {`次のギフトは画像が見つからないので、ゲームでは絵文字で出ます：${names.join('、')}。行を押してギフトを選び直すか、画像を選んでください。`}
      </span>
    </p>
  );
}
