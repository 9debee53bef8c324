import type { VNode } from 'preact';
import type { GameTrigger } from '../../../../../rules/editor/browser-games.ts';
import { chooseGift, findGift, giftPrice, knownGifts } from '../../../rules/gifts/index.ts';
import { Icon, Segments } from '../../../ui/index.ts';
import { CausePicture } from '../rule-row.tsx';
import { CAUSES } from '../triggers.ts';
import type { RuleEditing } from './editing.ts';
import { NumberText } from './number-text.tsx';
import { causesOf, giftTrigger } from './rule-draft.ts';

/** What viewers do. */
export function Cause({ editing: { declaration, draft, change } }: { editing: RuleEditing }) {
  const { trigger } = draft.value;
  return (
    <section class="sheet-part">
      <h3>何が来たら</h3>
      <Segments
        label="何が来たら"
        value={trigger.type}
        options={causesOf(declaration).map((cause) => ({ value: cause, ...CAUSES[cause] }))}
        onChange={(cause) => cause !== trigger.type && change({ trigger: CAUSES[cause].first })}
      />
      <Fields trigger={trigger} onChange={(changed) => change({ trigger: changed })} />
    </section>
  );
}

interface FieldsProps<Trigger> {
  trigger: Trigger;
  onChange(trigger: GameTrigger): unknown;
}

function Fields({ trigger, onChange }: FieldsProps<GameTrigger>): VNode {
  switch (trigger.type) {
    case 'gift':
      return <Gift trigger={trigger} onChange={onChange} />;
    case 'coin':
      return <Price trigger={trigger} onChange={onChange} />;
    case 'like':
    case 'follow':
      return <Count trigger={trigger} onChange={onChange} />;
  }
}

function Gift({ trigger, onChange }: FieldsProps<GameTrigger & { type: 'gift' }>) {
  const { giftName } = trigger;
  const known = giftName ? findGift(knownGifts.value, trigger) : null;
  const choose = async () => {
    const gift = await chooseGift({ chosen: giftName });
    if (gift) onChange(giftTrigger(gift));
  };
  return (
    <button type="button" class="sheet-pick" onClick={choose}>
      {giftName && <CausePicture trigger={trigger} />}
      <span class="phone-rule-text">
        <strong {...(giftName && { 'data-no-i18n': true })}>{giftName || 'ギフトを選んでください'}</strong>
        {known && <small>{giftPrice(known)}</small>}
      </span>
      選ぶ
      <Icon name="next" />
    </button>
  );
}

function Price({ trigger, onChange }: FieldsProps<GameTrigger & { type: 'coin' }>) {
  return (
    <>
      <div class="sheet-range">
        <NumberText
          label="1個の値段が"
          placeholder="下限なし"
          step={1}
          value={trigger.min}
          onChange={(min) => onChange({ ...trigger, min })}
        />
        <span>〜</span>
        <NumberText
          label="（空＝上限なし）"
          placeholder="上限なし"
          step={1}
          value={trigger.max}
          onChange={(max) => onChange({ ...trigger, max })}
        />
      </div>
      <small>ギフト1個の値段がこの間なら起きます。1コインを100個まとめて投げても「100コイン」にはなりません。</small>
    </>
  );
}

const COUNTS = {
  like: { label: 'いいね数', unit: 'いいねごとに1回', usual: 100 },
  follow: { label: 'フォロー数', unit: 'フォローごとに1回', usual: 1 },
};

function Count({ trigger, onChange }: FieldsProps<GameTrigger & { type: 'like' | 'follow' }>) {
  const { label, unit, usual } = COUNTS[trigger.type];
  return (
    <>
      <div class="sheet-count">
        <NumberText
          bare
          label={label}
          min={1}
          step={1}
          value={trigger.every || usual}
          onChange={(every) => onChange({ ...trigger, every: every ?? 1 })}
        />
        <span>{unit}</span>
      </div>
      {trigger.type === 'like' && <small>配信全体の合計で数えます。まとめて増えたときは、その回数ぶん起きます。</small>}
    </>
  );
}
