import type { ComponentChildren } from 'preact';
import { giftOf, webActionOf } from '../../../rules/editor/web-action.ts';
import type { Action, Flag } from '../../../rules/records.ts';
import { findGift, type KnownGifts } from '../../editor/gifts/known-gifts.ts';
import { resolveActionImage } from '../../editor/media/images.ts';
import { RuleCard, type RuleOperations } from '../../editor/rule-list/rule-card.tsx';
import { lineOf } from './trigger-line.ts';

interface PushedRuleProps {
  rule: Action;
  gifts: KnownGifts;
  flags: readonly Flag[];
  roulettes: ComponentChildren;
  /** How many runs were asked for and have yet to begin. */
  waiting: number;
  operations: RuleOperations;
}

/** The card of a rule as the server pushes it. */
export function PushedRule({ rule, gifts, flags, ...props }: PushedRuleProps) {
  const shown = webActionOf(rule);
  return (
    <RuleCard
      {...props}
      rule={shown}
      line={lineOf(rule)}
      gift={giftOf(shown) ? findGift(gifts, rule.triggerData) : null}
      swap={null}
      isOn={rule.enabled}
      picture={pictureOf(rule)}
      flag={flags.find(({ id }) => id === rule.flagId) ?? null}
      flags={flags}
    />
  );
}

/** What lies at the member site comes through the program. */
function pictureOf({ actionImage }: Action): string | null {
  const [, atSite] = /^https?:\/\/[^/?#]+(\/oi\/[\w.-]+)$/i.exec(actionImage ?? '') ?? [];
  return atSite ?? resolveActionImage(actionImage);
}
