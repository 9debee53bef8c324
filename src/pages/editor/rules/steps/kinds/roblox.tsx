import { textOf } from '../../../../../rules/text.ts';
import { RBX } from '../../../devices/roblox/index.ts';
import { pcToast, Select } from '../../../ui/index.ts';
import { REPEATS } from '../repeats.ts';
import type { StepKind } from '../step-kind.ts';

/** Something in a game of Roblox. */
export const roblox = {
  name: () => 'Roblox',
  offer: null,
  repeats: REPEATS,
  Fields({ step, onChange }) {
    const { picks } = RBX.value;
    const pick = textOf(step.pick ?? '');
    const isOffered = picks.some(({ id }) => id === pick);
    // Those of a group may stand apart in the site's list.
    const groups = [...new Set(picks.map(groupOf))];
    const sorted = groups.flatMap((group) => picks.filter((one) => groupOf(one) === group));
    return (
      <Select
        bare
        dense
        label="ギミック"
        value={pick}
        options={[
          ...(isOffered ? [] : [{ value: pick, label: `（使えないギミック: ${pick || '?'}）` }]),
          ...sorted.map((one) => ({ value: one.id, label: one.label, group: groupOf(one) })),
        ]}
        onChange={(id) => onChange({ ...step, pick: id })}
      />
    );
  },
} satisfies StepKind;

const groupOf = ({ group }: { group?: string }) => group || 'ギミック';

/** Null, and said so, while nobody knows what there is. */
export function newRobloxStep() {
  const [first] = RBX.value.picks;
  if (first) return { type: 'roblox', target: 'roblox', pick: first.id };
  pcToast('ギミックの一覧を読めませんでした');
  return null;
}
