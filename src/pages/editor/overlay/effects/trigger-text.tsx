/*
 * Puts a trigger on one line: an icon if `triggerKeyOf` finds a key, then its text. Names also get
 * a tooltip and the `data-no-i18n` mark; other texts get neither.
 */
import type { Trigger } from '../../../../rules/records.ts';
import { Icon } from '../../ui/index.ts';
import { TRIGGER_ICONS, triggerKeyOf, trigText } from './records/trigger.ts';

/** What sets an effect off, in one line. */
export function TriggerText({ trigger }: { trigger: Trigger }) {
  const { text, isName } = trigText(trigger);
  const key = triggerKeyOf(trigger);
  return (
    <span class="effect-cause">
      {key && <Icon name={TRIGGER_ICONS[key]} />}
      <span title={isName ? text : undefined} data-no-i18n={isName || undefined}>
        {text}
      </span>
    </span>
  );
}
