import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import { giftOf } from '../../../rules/editor/web-action.ts';
import type { TriggerType } from '../../../rules/matching/trigger-match.ts';
import type { Action, ActionSet } from '../../../rules/records.ts';
import { sendCommand } from '../../editor/frame/server-events.ts';
import { knownGifts } from '../../editor/rules/gifts/gift-list.ts';
import { giftIn } from '../../editor/rules/roulettes/roulette-list.ts';
import { RouletteTags } from '../../editor/rules/roulettes/tag-menu.tsx';
import { ruleNameId } from '../../editor/rules/rule-list/rule-card.tsx';
import { waitingRuns } from '../../editor/rules/rule-list/test-runs.ts';
import { TRIGGER_KINDS } from '../../editor/rules/triggers/index.ts';
import { Button, Chip, DragList, Empty, Icon, type IconName } from '../../editor/ui/index.ts';
import { streamerData } from '../page/streamer-data.ts';
import { FlagsWindow } from './flags-window.tsx';
import { openedRule } from './opened-rule.ts';
import { arrangeRules, copyRule, deleteRule, flagRule, runRule } from './operations.ts';
import { PushedRule } from './pushed-rule.tsx';
import { RoulettesWindow } from './roulettes-window.tsx';
import { openSound } from './rule-sound.tsx';

type Filter = 'all' | Exclude<TriggerType, 'subscribe'>;

const FILTERS: readonly { filter: Filter; label: string; icon?: IconName }[] = [
  { filter: 'all', label: 'すべて' },
  ...(['gift', 'like', 'follow', 'chat', 'custom'] as const).map((filter) => ({ filter, ...TRIGGER_KINDS[filter] })),
];

/** What has a window of its own. */
type Managed = 'flags' | 'roulettes';

/** The rules of the open set. */
export function RuleList({ set }: { set: ActionSet }) {
  const [managed, setManaged] = useState<Managed | null>(null);
  const { id: setId, actions: rules } = set;
  const addNew = () => {
    openedRule.value = { setId, rule: null };
  };
  return (
    <>
      <FilteredRules rules={rules} onMove={arrangeRules} onAdd={addNew}>
        {(rule) => <Rule set={set} rule={rule} onManage={setManaged} />}
      </FilteredRules>
      {managed === 'flags' && <FlagsWindow onClose={() => setManaged(null)} />}
      {managed === 'roulettes' && <RoulettesWindow set={set} onClose={() => setManaged(null)} />}
    </>
  );
}

interface FilteredRulesProps<Rule> {
  rules: readonly Rule[];
  /** All of them in their new order. */
  onMove(rules: readonly Rule[]): unknown;
  onAdd(): unknown;
  /** The card, but for its order. */
  children(rule: Rule): ComponentChildren;
}

/** Rules in their order, of which those of one kind can be shown alone. */
export function FilteredRules<Rule extends AnyRule>(props: FilteredRulesProps<Rule>) {
  const { rules, onMove, onAdd, children } = props;
  const [filter, setFilter] = useState<Filter>('all');
  const shown = rulesIn(rules, filter);
  return (
    <section class="rules">
      <div class="rules-tools">
        <div class="rules-filter">
          {FILTERS.map(({ filter: one, label, icon }) => (
            <Chip
              key={one}
              chosen={one === filter}
              count={rulesIn(rules, one).length}
              icon={icon}
              onPress={() => setFilter(one)}
            >
              {label}
            </Chip>
          ))}
        </div>
        <Button icon="plus" onPress={onAdd}>
          アクションを追加
        </Button>
      </div>
      {shown.length > 0 ? (
        <DragList items={shown} all={rules} keyOf={({ id }) => id} nameId={ruleNameId} onMove={onMove}>
          {(rule, order) => (
            <article class="rule">
              {order}
              {children(rule)}
            </article>
          )}
        </DragList>
      ) : (
        <Empty icon="gift" text={filter === 'all' ? 'アクションなし' : 'このトリガーのアクションはありません'} />
      )}
      <button type="button" class="rules-add" onClick={() => onAdd()}>
        <Icon name="plus" />
        アクションを追加
      </button>
    </section>
  );
}

/** An old one may not say its kind, which is a gift then. */
type AnyRule = Readonly<{ id: number; triggerType?: string }>;

function rulesIn<Rule extends AnyRule>(rules: readonly Rule[], filter: Filter): readonly Rule[] {
  return filter === 'all' ? rules : rules.filter(({ triggerType }) => (triggerType || 'gift') === filter);
}

interface RuleProps {
  set: ActionSet;
  rule: Action;
  onManage(what: Managed): unknown;
}

function Rule({ set, rule, onManage }: RuleProps) {
  return (
    <PushedRule
      rule={rule}
      gifts={knownGifts.value}
      flags={streamerData.value?.flags ?? []}
      roulettes={<GiftRoulettes set={set} giftName={giftOf(rule)} onManage={() => onManage('roulettes')} />}
      waiting={waitingRuns.value.get(rule.id) ?? 0}
      operations={{
        edit() {
          openedRule.value = { setId: set.id, rule };
        },
        chooseFlag: (_, flagId) => flagRule(rule, flagId),
        manageFlags: () => onManage('flags'),
        chooseSound: () => openSound(rule),
        run: () => runRule(rule),
        copy: () => copyRule(rule),
        remove: () => deleteRule(rule),
      }}
    />
  );
}

/** All rules of the gift share them. */
function GiftRoulettes({ set, giftName, onManage }: { set: ActionSet; giftName: string; onManage(): unknown }) {
  if (!giftName) return null;
  return (
    <RouletteTags
      giftName={giftName}
      roulettes={set.roulettes.filter(({ mode }) => mode !== 'items')}
      onToggle={(roulette, on) =>
        sendCommand('setGiftRouletteTag', {
          rouletteId: roulette.id,
          giftName: giftIn(roulette, giftName) ?? giftName,
          on,
        })
      }
      onManage={onManage}
    />
  );
}
