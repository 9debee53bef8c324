import { NumberField, Select, Switch, TextField } from '../../../ui/index.ts';
import { GiftNames } from './gift-names.tsx';
import type { DrawType } from './templates.ts';
import { type DrawTrigger, MOST_FOLLOWS, MOST_LIKES, MOST_WORD } from './trigger.ts';

/** A wheel is spun, a gacha is drawn from. */
const WORDS = {
  wheel: {
    gifts: '回すギフト',
    comment: 'コメントでも回す',
    commentNote: '視聴者が合言葉をコメントしても回ります',
    wordNote: 'この言葉とぴったり同じコメントで回ります',
    like: 'いいねでも回す',
    per_user: '同じ人がこの数いいねするごとに1回回ります',
    total: '配信全体のいいねがこの数ふえるごとに1回回ります',
    follow: 'フォローでも回す',
    follows: '何フォローで回す',
    every: '毎回回す',
    sub: 'サブスクでも回す',
    subNote: 'サブスク（TikTok・YouTube メンバー・Twitch・Kick）1件ごとに1回回ります',
  },
  gacha: {
    gifts: '引くギフト',
    comment: 'コメントでも引く',
    commentNote: '視聴者が合言葉をコメントしても引けます',
    wordNote: 'この言葉が入ったコメントで引けます（! で始まる言葉は、コメントの頭に書いたときだけ）',
    like: 'いいねでも引く',
    per_user: '同じ人がこの数いいねするごとに1回引けます',
    total: '配信全体のいいねがこの数ふえるごとに1回引けます',
    follow: 'フォローでも引く',
    follows: '何フォローで引く',
    every: '毎回引く',
    sub: 'サブスクでも引く',
    subNote: 'サブスク（TikTok・YouTube メンバー・Twitch・Kick）1件ごとに1回引けます',
  },
} satisfies Record<DrawType, object>;

interface TriggerBoxProps {
  type: DrawType;
  trigger: DrawTrigger;
  /** Why the last gift wasn't taken. */
  warning: string;
  onChange(fields: Partial<DrawTrigger>): unknown;
  onAddGift(name: string): unknown;
}

export function TriggerBox({ type, trigger, warning, onChange, onAddGift }: TriggerBoxProps) {
  const words = WORDS[type];
  const { gifts, comment, word, like, follow, sub } = trigger;
  return (
    <div class="draw-trigger">
      <h4>{words.gifts}</h4>
      <GiftNames
        names={gifts}
        onRemove={(index) => onChange({ gifts: gifts.filter((_, place) => place !== index) })}
        onAdd={onAddGift}
      />
      {warning && (
        <p class="draw-warning" role="status">
          {warning}
        </p>
      )}

      <Switch on={comment} label={words.comment} onChange={(on) => onChange({ comment: on })} />
      <p class="field-note">{words.commentNote}</p>
      {comment && (
        <div class="draw-more">
          <TextField
            dense
            label="合言葉"
            maxLength={MOST_WORD}
            value={word}
            onChange={(text) => onChange({ word: text.trim() })}
          />
          <p class="field-note">{words.wordNote}</p>
        </div>
      )}

      <Switch on={like.on} label={words.like} onChange={(on) => onChange({ like: { ...like, on } })} />
      {like.on && (
        <div class="draw-more">
          <Select
            dense
            label="数え方"
            value={like.mode}
            options={[
              { value: 'per_user', label: '1人が何いいね' },
              { value: 'total', label: '配信累計いいね' },
            ]}
            onChange={(mode) => onChange({ like: { ...like, mode } })}
          />
          <NumberField
            label="いいね数"
            min={1}
            max={MOST_LIKES}
            value={like.count}
            empty={{ value: like.count, zero: true }}
            onChange={(count) => onChange({ like: { ...like, count } })}
          />
          <p class="field-note">{words[like.mode]}</p>
        </div>
      )}

      <Switch on={follow.on} label={words.follow} onChange={(on) => onChange({ follow: { ...follow, on } })} />
      {follow.on && (
        <div class="draw-more">
          <NumberField
            label={words.follows}
            min={1}
            max={MOST_FOLLOWS}
            value={follow.count}
            empty={{ value: follow.count, zero: true }}
            onChange={(count) => onChange({ follow: { ...follow, count } })}
          />
          <Select
            dense
            label="同じ人のフォローし直し"
            value={follow.repeat}
            options={[
              { value: 'stream', label: '1回の配信で1人1回だけ' },
              { value: 'every', label: words.every },
              { value: 'forever', label: 'ずっと1人1回だけ' },
            ]}
            onChange={(repeat) => onChange({ follow: { ...follow, repeat } })}
          />
        </div>
      )}

      <Switch on={sub} label={words.sub} onChange={(on) => onChange({ sub: on })} />
      <p class="field-note">{words.subNote}</p>
    </div>
  );
}
