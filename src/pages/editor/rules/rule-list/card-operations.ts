import { signal } from '@preact/signals';
import type { PickerGift, WebAction, WebActionSave, WebSound } from '../../../../rules/editor/rules.ts';
import { withCommas } from '../../../../rules/text.ts';
import { createNewestWrite } from '../../saving/newest-write.ts';
import { type Answer, failureText, tell } from '../../saving/request.ts';
import { appConfirm, pageText, pcToast, TX } from '../../ui/index.ts';
import { withGift } from '../triggers/index.ts';
import { persistOrder } from './arrange.ts';
import { actionsSetId, changeActions, loadActions, lookAgain, rulesRead } from './rules.ts';
import { postAction } from './save-rule.ts';

/** What the buttons on a rule's card do. All of it is about the set that the card belongs to, whatever is open later. */

/** Switches as the streamer has set them, until the server has said the same. */
export const wishedSwitches = signal<ReadonlyMap<number, boolean>>(new Map());

const saveSwitch = createNewestWrite((_id, { setId, body }: { setId: number; body: WebActionSave }) =>
  postAction(setId, body),
);

export async function toggleAction(rule: WebAction, on: boolean): Promise<void> {
  await switchRule(setOfCards(), rule, on);
}

async function switchRule(setId: number, { id, gift_name }: WebAction, on: boolean) {
  wishedSwitches.value = new Map(wishedSwitches.value).set(id, on);
  const answer = await saveSwitch(id, { setId, body: { id, gift_name, enabled: on ? 1 : 0 } });
  if (!answer) return;
  if (!answer.ok) {
    pcToast(failureText(answer, 'ON/OFFを切り替えられませんでした'));
    const wished = wishedSwitches.value.get(id);
    // It may have been done all the same. If the switch went back until the list says so, the next press would be wrong.
    await rulesRead();
    if (wishedSwitches.value.get(id) !== wished) return;
  }
  wishedSwitches.value = new Map([...wishedSwitches.value].filter(([other]) => other !== id));
}

export async function deleteAction({ id, name }: WebAction): Promise<void> {
  const setId = setOfCards();
  const question = TX('このアクション「{x}」を削除しますか？（元に戻せません）', { x: name || pageText('(名前なし)') });
  const isSure = await appConfirm(question, { okLabel: '削除する', danger: true });
  if (!isSure) return;
  const answer = await write('DELETE', `${id}?setId=${setId}`);
  if (answer.ok) changeActions(setId, (rules) => rules.filter((rule) => rule.id !== id));
  else pcToast(failureText(answer, 'アクションを削除できませんでした'));
}

/** The copy stands right below. */
export async function copyAction(rule: WebAction): Promise<void> {
  const setId = setOfCards();
  // As the streamer sees it: one that was just switched off must not run as a copy.
  const isOn = wishedSwitches.value.get(rule.id) ?? rule.enabled === 1;
  // What the viewers aren't to see, such as the answer to a quiz, would be on stream until it is hidden.
  const answer = await postAction(setId, { ...copyOf(rule), enabled: isOn && !rule.listHidden ? 1 : 0 });
  if (!answer.ok) {
    pcToast(failureText(answer, 'アクションを複製できませんでした'));
    return;
  }
  const copy = { ...answer.data.action, flagId: rule.flagId };
  changeActions(setId, (rules) => {
    const others = rules.filter(({ id }) => id !== copy.id);
    const place = others.findIndex(({ id }) => id === rule.id) + 1 || others.length;
    return [...others.slice(0, place), copy, ...others.slice(place)];
  });
  const isHidden = rule.listHidden && (await saveListHidden(setId, copy.id, true));
  await giveFlag(setId, copy.id, rule.flagId);
  if (isHidden && isOn) await switchRule(setId, copy, true);
  await persistOrder(setId);
}

function copyOf(rule: WebAction): WebActionSave {
  const { description, image, sound, steps = [], commands } = rule;
  return {
    gift_name: rule.gift_name,
    name: rule.name,
    triggerType: rule.triggerType,
    triggerData: rule.triggerData,
    repeatCount: rule.repeatCount,
    delayMs: rule.delayMs,
    intervalMs: rule.intervalMs,
    showName: rule.showName,
    showFirework: rule.showFirework,
    device: rule.device,
    steps: steps.length > 0 ? steps : commands.map((command) => ({ type: 'command', command })),
    ...(description && { description }),
    ...(image && { image }),
    ...(sound && { sound }),
  };
}

export async function toggleListHidden({ id, listHidden }: WebAction): Promise<void> {
  await saveListHidden(setOfCards(), id, !listHidden);
}

async function saveListHidden(setId: number, id: number, hidden: boolean): Promise<boolean> {
  const answer = await write('POST', `${id}/list-hidden`, { setId, hidden });
  if (answer.ok) change(setId, id, { listHidden: hidden });
  else pcToast('ギフト表の表示を保存できませんでした（通信エラー）');
  return answer.ok;
}

const sendFlag = createNewestWrite(async (id, body: { setId: number; flagId: number | null }) => {
  const answer = await write('POST', `${id}/flag`, body);
  if (answer.ok) change(body.setId, id, { flagId: body.flagId });
  return answer;
});

/** To a new rule, which never comes with one. */
export async function giveFlag(setId: number, id: number, flagId: number | null): Promise<void> {
  if (flagId !== null) await sendFlag(id, { setId, flagId });
}

export async function chooseFlag({ id }: WebAction, flagId: number | null): Promise<void> {
  const answer = await sendFlag(id, { setId: setOfCards(), flagId });
  if (answer && !answer.ok) pcToast(failureText(answer, 'フラグを設定できませんでした'));
}

/** Opens the window for a rule's sound. */
export function openAudioModal(rule: WebAction): void {
  openedSound.value = { setId: setOfCards(), rule };
}

/** The rule whose sound is being chosen. A new record for each opening. */
export const openedSound = signal<{ setId: number; rule: WebAction } | null>(null);

/** Null: it makes none. False when it isn't saved. */
export async function saveActionSound(
  { setId, rule: { id, gift_name } }: NonNullable<typeof openedSound.value>,
  sound: WebSound | null,
): Promise<boolean> {
  const answer = await postAction(setId, { id, gift_name, ...(sound ? { sound } : { clearSound: true }) });
  if (!answer.ok) pcToast(answer.message || (sound ? '音を保存できませんでした' : '音を外せませんでした'));
  return answer.ok;
}

/** The rule answers another gift from now on, in place of one that has ended. */
export async function swapRetiredGift({ id, triggerData }: WebAction, gift: PickerGift): Promise<void> {
  const { type, data } = withGift({ type: 'gift', data: triggerData }, gift);
  const body = { id, gift_name: gift.name, triggerType: type, triggerData: data };
  const answer = await postAction(setOfCards(), body);
  if (!answer.ok) {
    pcToast(failureText(answer, 'ギフトを変えられませんでした'));
    return;
  }
  pcToast(`ギフトを ${gift.name}（${withCommas(gift.coins)}コイン）に変えました`);
  await loadActions();
}

/** What isn't saved with the rule itself. */
async function write(method: 'POST' | 'DELETE', path: string, body?: object): Promise<Answer> {
  const answer = await tell(method, `/api/web/actions/${path}`, body && { body });
  if (!answer.ok) lookAgain(answer);
  return answer;
}

function change(setId: number, id: number, fields: Partial<WebAction>) {
  changeActions(setId, (rules) => rules.map((rule) => (rule.id === id ? { ...rule, ...fields } : rule)));
}

/** Cards stand on the page only while the rules of their set are there. */
function setOfCards(): number {
  return Number(actionsSetId.value);
}
