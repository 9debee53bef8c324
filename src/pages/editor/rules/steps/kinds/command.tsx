import { textOf } from '../../../../../rules/text.ts';
import { TextField } from '../../../ui/index.ts';
import { REPEATS } from '../repeats.ts';
import type { StepKind } from '../step-kind.ts';

/** Also for steps that no other kind knows: a newer version's are shown, and kept. */
export const command = {
  name: () => 'Minecraft',
  offer: null,
  repeats: REPEATS,
  Fields: ({ step, onChange }) => (
    <div class="step-code">
      <TextField
        bare
        dense
        label="コマンド"
        placeholder="例: say Hello {player}"
        value={textOf(step.command ?? '')}
        onChange={(text) => onChange({ ...step, command: text })}
      />
    </div>
  ),
} satisfies StepKind;

export const newCommand = () => ({ type: 'command', command: '' });
