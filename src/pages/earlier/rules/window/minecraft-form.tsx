import type { Step } from '../../../../rules/records.ts';
import { isKeyOf } from '../../../../rules/values.ts';
import { command, newCommand } from '../../../editor/rules/steps/kinds/command.tsx';
import { goal, multiplier, RouletteFields, roulette, win } from '../../../editor/rules/steps/kinds/stream.tsx';
import { newWait, wait } from '../../../editor/rules/steps/kinds/wait.tsx';
import { REPEATS } from '../../../editor/rules/steps/repeats.ts';
import type { StepKind, StepProps } from '../../../editor/rules/steps/step-kind.ts';
import { Button, Menu } from '../../../editor/ui/index.ts';
import { streamerData } from '../../page/streamer-data.ts';
import { openedRule } from '../opened-rule.ts';
import type { AddProps } from './device-form.ts';
import { durationText } from './minecraft-steps.ts';

const KINDS = {
  command: { ...command, name: () => 'コマンド', Panel: Total },
  wait,
  goal,
  win,
  roulette: { ...roulette, Fields: OwnRoulettes, warning: () => null },
  multiplier,
} satisfies Record<string, StepKind>;

/** A step of a newer version is shown as a command, and kept. */
export function minecraftKind({ type }: Step): StepKind {
  return isKeyOf(KINDS, type) ? KINDS[type] : KINDS.command;
}

/** How long all repeats take. */
function Total({ step }: StepProps) {
  const { count, seconds } = REPEATS.read(step);
  return count > 1 && seconds > 0 ? <p class="step-word">{`合計 ${durationText(count * seconds)}`}</p> : null;
}

function OwnRoulettes(props: StepProps) {
  const set = streamerData.value?.sets.find(({ id }) => id === openedRule.value?.setId);
  return <RouletteFields {...props} tags={set?.roulettes ?? []} />;
}

export function AddMinecraft({ onAdd }: AddProps) {
  return (
    <>
      <Button icon="plus" onPress={() => onAdd(newCommand())}>
        コマンド
      </Button>
      <Button kind="quiet" icon="hourglass" onPress={() => onAdd(newWait())}>
        待機
      </Button>
      <Menu
        look="quiet"
        button="カウンター"
        items={[goal, win].flatMap(({ offer }) =>
          offer ? { label: offer.label, icon: offer.icon, onPress: () => onAdd(offer.create()) } : [],
        )}
      />
      <Button kind="quiet" icon="slot" onPress={() => onAdd(roulette.offer.create())}>
        ルーレット
      </Button>
      <Button kind="quiet" icon="close" onPress={() => onAdd(multiplier.offer.create())}>
        倍率
      </Button>
    </>
  );
}
