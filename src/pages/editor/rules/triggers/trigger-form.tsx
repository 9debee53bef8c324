import type { ComponentType } from 'preact';
import type { TriggerType } from '../../../../rules/matching/trigger-match.ts';
import { isKeyOf } from '../../../../rules/values.ts';
import { Segments } from '../../ui/index.ts';
import { ChatFields, FollowFields, LikeFields, SubscribeFields } from './event-fields.tsx';
import { GiftFields } from './gift-fields.tsx';
import { TRIGGER_KINDS } from './kinds.ts';
import type { TriggerFormProps } from './trigger-draft.ts';

const FIELDS: Readonly<Record<TriggerType, ComponentType<TriggerFormProps>>> = {
  gift: GiftFields,
  subscribe: SubscribeFields,
  like: LikeFields,
  follow: FollowFields,
  chat: ChatFields,
  custom: () => <p class="field-note">常に発動します（手動実行 / 任意タイミング）</p>,
};

/** There is room for what the platforms call it. */
const TABS = { ...TRIGGER_KINDS, subscribe: { ...TRIGGER_KINDS.subscribe, label: 'サブスク／メンバー' } };

/** What sets off a rule or a screen effect. */
export function TriggerForm(props: TriggerFormProps) {
  const { draft, offered } = props;
  const { type } = draft;
  const Fields = isKeyOf(FIELDS, type) ? FIELDS[type] : null;
  const options = Object.entries(TABS)
    .filter(
      ([name]) => name === type || (offered ? (offered.kinds as readonly string[]).includes(name) : name !== 'custom'),
    )
    .map(([value, { label, icon }]) => ({ value, label, icon }));
  return (
    <div class="trigger">
      <Segments
        labelled
        label="トリガータイプ"
        value={type}
        options={options}
        onChange={(newType) => props.onChange({ type: newType })}
      />
      {Fields && <Fields {...props} />}
    </div>
  );
}
