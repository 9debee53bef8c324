import { useEffect } from 'preact/hooks';
import type { SwitchbotDevice } from '../../../../rules/devices/device-records.ts';
import type { Step } from '../../../../rules/records.ts';
import { textOf } from '../../../../rules/text.ts';
import { isKeyOf, numberOr } from '../../../../rules/values.ts';
import {
  matchSbCatalog,
  readSwitchbot,
  sbDevices,
  sbKinds,
  sbProblem,
  sbScenesState,
} from '../../../editor/devices/lamps/switchbot.ts';
import {
  type DeviceOptions,
  SwitchbotFields,
  savedOption,
  switchbot,
  switchbotScene,
} from '../../../editor/rules/steps/kinds/switchbot.tsx';
import { newWait, wait } from '../../../editor/rules/steps/kinds/wait.tsx';
import type { StepKind } from '../../../editor/rules/steps/step-kind.ts';
import { Button, NumberField } from '../../../editor/ui/index.ts';
import type { AddProps } from './device-form.ts';

/** The form itself says what a step's note would, also while there are no steps. */
const SAID_BY_FORM = { note: () => '' };

const KINDS = {
  command: {
    ...switchbot,
    ...SAID_BY_FORM,
    name: () => '操作',
    Fields: (props) => <SwitchbotFields {...props} optionsOf={deviceOptions} />,
    More: ({ step }) =>
      textOf(step.deviceType ?? '').includes('Bot') ? (
        <p class="step-word">BOTでカスタム設定をしている場合はONを選んでください</p>
      ) : null,
  },
  scene: { ...switchbotScene, ...SAID_BY_FORM, name: () => 'シーン' },
  wait: {
    ...wait,
    Fields: ({ step, onChange }) => (
      <>
        <NumberField
          bare
          label="待つ秒数"
          min={1}
          max={3600}
          value={numberOr(step.sec, 3)}
          onChange={(seconds) => onChange({ ...step, sec: seconds })}
        />
        <span class="step-word">秒</span>
      </>
    ),
  },
} satisfies Record<string, StepKind>;

/** A step of a newer version is shown as a command, and kept. */
export function switchbotKind({ type }: Step): StepKind {
  return isKeyOf(KINDS, type) ? KINDS[type] : KINDS.command;
}

export function switchbotProblem(): string {
  const { value: state } = sbScenesState;
  if (sbProblem.value || state.is !== 'failed') return sbProblem.value;
  return `${state.message || 'シーン一覧を取得できませんでした'}（保存済みのシーンは保持されます）`;
}

/** Those that the streamer has, and below them what else rules could move. */
function deviceOptions({ deviceId, deviceType }: Step, devices: readonly SwitchbotDevice[]): DeviceOptions {
  const id = textOf(deviceId ?? '');
  const kind = textOf(deviceType ?? '');
  const owned = devices.map((device) => matchSbCatalog(device.deviceType).key);
  return [
    ...savedOption(
      id,
      kind ? `${id} (${kind})` : id,
      devices.map((device) => device.deviceId),
    ),
    ...devices.map((device) => ({
      value: device.deviceId,
      label: `${device.deviceName || '(名称なし)'} (${device.deviceType || '?'})${device.infrared ? ' [IR]' : ''}`,
      group: '所持している機器',
    })),
    ...sbKinds.value
      .filter(({ key, freeform }) => !freeform && !owned.includes(key))
      .map(({ key, label }) => ({
        value: `kind ${key}`,
        label: `（未所持）${label || key}`,
        disabled: true,
        group: '未所持のタイプ（参考）',
      })),
  ];
}

const order = (command = '', { deviceId = '', deviceType = '' }: Partial<SwitchbotDevice> = {}) => ({
  type: 'command',
  deviceId,
  deviceType,
  command,
  parameter: null,
});

export function AddSwitchbot({ onAdd }: AddProps) {
  useEffect(readSwitchbot, []);
  const addOnAndOff = () => {
    const canDo = ({ deviceType }: SwitchbotDevice, wanted: string) =>
      matchSbCatalog(deviceType).commands.some(({ command }) => command === wanted);
    const device = sbDevices.value.find((one) => canDo(one, 'turnOn') && canDo(one, 'turnOff'));
    for (const step of [order(device && 'turnOn', device), newWait(), order(device && 'turnOff', device)]) onAdd(step);
  };
  return (
    <>
      <Button icon="plus" onPress={() => onAdd(order())}>
        操作
      </Button>
      <Button kind="quiet" icon="hourglass" onPress={() => onAdd(newWait())}>
        待機
      </Button>
      <Button kind="quiet" icon="bulb" onPress={() => onAdd({ type: 'scene', sceneId: '', sceneName: '' })}>
        シーン
      </Button>
      <Button kind="quiet" icon="repeat" onPress={addOnAndOff}>
        ON→待機→OFF
      </Button>
    </>
  );
}
