import type { ComponentType } from 'preact';
import type { TriggerType } from '../../../rules/matching/trigger-match.ts';
import { isKeyOf } from '../../../rules/values.ts';
import { type IconName, Segments } from '../ui/index.ts';
import { ChatFields, FollowFields, LikeFields, SubscribeFields } from './event-fields.tsx';
import { GiftFields } from './gift-fields.tsx';
import type { TriggerDraft } from './trigger-draft.ts';

export interface TriggerFormProps {
  draft: TriggerDraft;
  onChange(fields: Partial<TriggerDraft>): unknown;
  /** It was to be saved, and an amount is missing. */
  isRefused?: boolean;
}

interface Tab {
  label: string;
  icon: IconName;
  Fields: ComponentType<TriggerFormProps>;
}

const TABS: Readonly<Record<TriggerType, Tab>> = {
  gift: { label: 'ギフト', icon: 'gift', Fields: GiftFields },
  subscribe: { label: 'サブスク／メンバー', icon: 'star', Fields: SubscribeFields },
  like: { label: 'いいね', icon: 'heart', Fields: LikeFields },
  follow: { label: 'フォロー', icon: 'follow', Fields: FollowFields },
  chat: { label: 'コメント', icon: 'comment', Fields: ChatFields },
  custom: {
    label: 'カスタム',
    icon: 'sparkles',
    Fields: () => <p class="field-note">常に発動します（手動実行 / 任意タイミング）</p>,
  },
};

/** What sets off a rule or a screen effect. */
export function TriggerForm(props: TriggerFormProps) {
  const { type } = props.draft;
  const Fields = isKeyOf(TABS, type) ? TABS[type].Fields : null;
  const options = Object.entries(TABS)
    .filter(([name]) => name !== 'custom' || type === 'custom')
    .map(([value, { label, icon }]) => ({ value, label, icon }));
  return (
    <div class="trigger">
      <div class="field">
        <span class="field-label">トリガータイプ</span>
        <Segments
          label="トリガータイプ"
          value={type}
          options={options}
          onChange={(newType) => props.onChange({ type: newType })}
        />
      </div>
      {Fields && <Fields {...props} />}
    </div>
  );
}
