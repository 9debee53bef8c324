import { Badge, TriggerIcon } from '../../../ui/index.ts';
import { NamedGift } from './gift-names.tsx';
import type { Templates } from './templates.ts';
import type { DrawTrigger } from './trigger.ts';

interface TemplateTabsProps {
  templates: Templates;
  chosen: number;
  /** With what sets each of them off. */
  withTriggers?: boolean;
  onChoose(index: number): unknown;
}

export function TemplateTabs({ templates, chosen, withTriggers = false, onChoose }: TemplateTabsProps) {
  return (
    <fieldset class="segments draw-tabs" aria-label="テンプレート">
      {templates.names.map((name, index) => {
        const trigger = templates.trig[index];
        return (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: there are always three.
            key={index}
            type="button"
            class={`segment ${withTriggers && !trigger?.on ? 'draw-off' : ''}`}
            aria-pressed={index === chosen}
            onClick={() => onChoose(index)}
          >
            <span class="draw-tab-name">
              <span data-no-i18n>{`${index + 1}. ${name}`}</span>
              {withTriggers && !trigger?.on && <Badge kind="quiet">OFF</Badge>}
            </span>
            {withTriggers && trigger && <Triggers trigger={trigger} />}
          </button>
        );
      })}
    </fieldset>
  );
}

const KINDS = {
  comment: ['chat', '合言葉'],
  like: ['like', 'いいね'],
  follow: ['follow', 'フォロー'],
  sub: ['subscribe', 'サブスク'],
} as const;

function Triggers({ trigger }: { trigger: DrawTrigger }) {
  const { gifts, comment, like, follow, sub } = trigger;
  const on = { comment, like: like.on, follow: follow.on, sub };
  return (
    <span class="draw-tab-triggers">
      {gifts.map((name) => (
        <span key={name} title={name} data-no-i18n>
          <NamedGift name={name} />
        </span>
      ))}
      {(['comment', 'like', 'follow', 'sub'] as const).map((kind) => {
        const [icon, title] = KINDS[kind];
        return (
          on[kind] && (
            <span key={kind} title={title}>
              <TriggerIcon kind={icon} />
            </span>
          )
        );
      })}
    </span>
  );
}
