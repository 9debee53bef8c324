import type { ComponentChildren } from 'preact';
import { giftOf, webActionOf } from '../../../rules/editor/web-action.ts';
import type { Flag } from '../../../rules/records.ts';
import { findGift, type KnownGifts } from '../../editor/rules/gifts/known-gifts.ts';
import { resolveActionImage } from '../../editor/rules/media/images.ts';
import { RuleCard, type RuleOperations } from '../../editor/rules/rule-list/rule-card.tsx';
import { lineOf } from './trigger-line.ts';

interface PushedRuleProps {
  rule: Readonly<Record<string, unknown>>;
  gifts: KnownGifts;
  flags?: readonly Flag[];
  roulettes: ComponentChildren;
  waiting: number | string;
  operations: RuleOperations;
}

/** The card of a rule as the server pushes it. */
export function PushedRule({ rule, gifts, flags = [], ...props }: PushedRuleProps) {
  const shown = webActionOf(rule);
  return (
    <RuleCard
      {...props}
      rule={shown}
      line={lineOf(shown)}
      gift={giftOf(shown) ? findGift(gifts, shown.triggerData) : null}
      swap={null}
      isOn={shown.enabled === 1}
      picture={pictureOf(shown.image)}
      flag={flags.find(({ id }) => id === shown.flagId) ?? null}
      flags={flags}
    />
  );
}

/** What lies at the member site comes through the program. */
function pictureOf(image: string | null): string | null {
  const [, atSite] = /^https?:\/\/[^/?#]+(\/oi\/[\w.-]+)$/i.exec(image ?? '') ?? [];
  return atSite ?? resolveActionImage(image);
}
