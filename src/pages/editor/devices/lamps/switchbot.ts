import { computed } from '@preact/signals';
import type {
  SwitchbotCommand,
  SwitchbotDevice,
  SwitchbotKind,
  SwitchbotScene,
} from '../../../../rules/devices/device-records.ts';
import {
  each,
  listOf,
  maybe,
  oneOf,
  orNull,
  recordOf,
  type Shape,
  shaped,
  text,
  yesOrNo,
} from '../../../../rules/shape.ts';
import { switchbotRoutes } from '../../boot.ts';
import { type Answer, ask, reasonOf } from '../../saving/request.ts';
import { createStore } from '../../saving/store.ts';

/** What of the streamer's SwitchBot account a rule can reach. */

async function askList<Entry>(name: string, path: string, entry: Shape<Entry>): Promise<Answer<readonly Entry[]>> {
  const answer = await ask('GET', switchbotRoutes() + path);
  return answer.ok ? { ...answer, data: shaped(listOf(entry), answer.data[name]) } : answer;
}

const list = <Entry>(...asked: Parameters<typeof askList<Entry>>) =>
  createStore<readonly Entry[]>(async () => {
    const answer = await askList(...asked);
    return answer.ok ? answer : { ...answer, message: reasonOf(answer, '') };
  });

const PARAM = recordOf<NonNullable<SwitchbotCommand['param']>>({
  type: oneOf(['int', 'text'], 'text') as Shape<never>,
  placeholder: text,
});
const COMMAND = recordOf<SwitchbotCommand>({ ...each(text, 'command', 'label'), param: orNull(PARAM) });
const KIND = recordOf<SwitchbotKind>({
  ...each(text, 'key', 'label'),
  match: listOf(text),
  commands: listOf(COMMAND),
  freeform: maybe(yesOrNo),
});
const DEVICE = recordOf<SwitchbotDevice>({ ...each(text, 'deviceId', 'deviceName', 'deviceType'), infrared: yesOrNo });

export const askSwitchbotDevices = () => askList('devices', '/devices', DEVICE);

const kinds = list('catalog', '/catalog', KIND);
const devices = list('devices', '/devices', DEVICE);
const scenes = list('scenes', '/scenes', recordOf<SwitchbotScene>(each(text, 'sceneId', 'sceneName')));

/** None of them can be chosen while the account doesn't answer. */
const chosenFrom = <Entry>({ value, state }: ReturnType<typeof list<Entry>>) =>
  computed(() => (state.value.is === 'failed' ? [] : (value.value ?? [])));
export const sbDevices = chosenFrom(devices);
export const sbScenes = chosenFrom(scenes);

/** Why there are no devices. Rules keep those that they have. */
export const sbProblem = computed(() => {
  const state = devices.state.value;
  if (state.is !== 'failed' || !state.status) return '';
  return `${state.message || '機器一覧を取得できませんでした'}（保存済みの機器は保持されます）`;
});

/** The kinds once, the rest anew: the streamer may have set something up meanwhile. */
export function readSwitchbot(): void {
  for (const store of [kinds, devices, scenes]) {
    const { is } = store.state.peek();
    if (is !== 'reading' && !(store === kinds && is === 'there')) void store.read();
  }
}

/** All kinds of devices that rules can move. */
export const sbKinds = computed(() => kinds.value.value ?? []);
export const sbScenesState = scenes.state;

const FREEFORM: SwitchbotKind = { key: '', label: '', match: [], commands: [], freeform: true };

export function matchSbCatalog(deviceType: string): SwitchbotKind {
  const all = sbKinds.value;
  return (
    all.find(({ match }) => match.some((word) => deviceType.includes(word))) ??
    all.find(({ freeform }) => freeform) ??
    FREEFORM
  );
}
