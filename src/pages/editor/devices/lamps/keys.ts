import type { SwitchbotConfig, SwitchbotDevice } from '../../../../rules/devices/device-records.ts';
import { plainLetters } from '../../../../rules/text.ts';
import { switchbotRoutes } from '../../boot.ts';
import { place } from '../../frame/place.ts';
import { type Answer, ask, failureText, reasonOf, tell } from '../../saving/request.ts';
import { createStore } from '../../saving/store.ts';
import { appAlert, appConfirm, pcToast } from '../../ui/index.ts';

/**
 * The keys of the streamer's SwitchBot account. The program keeps them for the rules that it runs, and the member site for
 * the rule window and the phone. Nobody ever gives them out again.
 */

const HERE = '/api/switchbot';
const SITE = switchbotRoutes() === HERE ? null : switchbotRoutes();

/** What each side has. One that doesn't answer keeps what it said last. */
const last: Partial<Record<string, SwitchbotConfig>> = {};

async function askFlags(base: string) {
  const answer = await ask<Partial<SwitchbotConfig>>('GET', `${base}/config`);
  if (!answer.ok) return;
  const { hasToken, hasSecret } = answer.data;
  if (hasToken !== undefined && hasSecret !== undefined) last[base] = { hasToken, hasSecret };
}

export const keys = createStore<SwitchbotConfig>(async (): Promise<Answer<SwitchbotConfig>> => {
  await Promise.all([place.inProgram && HERE, SITE].map((base) => base && askFlags(base)));
  const known = last[baseWithKeys()];
  if (!known) return { ok: false, status: 0, data: {}, message: '' };
  return { ok: true, status: 200, data: known, message: '' };
});

/** The side that can ask SwitchBot. */
function baseWithKeys(): string {
  const isWhole = (base: string) => last[base]?.hasToken && last[base].hasSecret;
  return SITE && !isWhole(HERE) && (isWhole(SITE) || !last[HERE]) ? SITE : HERE;
}

/** An empty text keeps what is stored. True when both sides have taken them. */
export async function saveKeys(typed: { token: string; secret: string }): Promise<boolean> {
  const body = { token: plainLetters(typed.token), secret: plainLetters(typed.secret) };
  const answers = await Promise.all([
    place.inProgram && tell('POST', `${HERE}/config`, { body }),
    SITE && tell('POST', `${SITE}/config`, { body }),
  ]);
  const refusal = answers.find((answer) => answer && !answer.ok);
  await keys.read();
  if (refusal && !refusal.ok) await appAlert(reasonOf(refusal, '保存に失敗しました'));
  return !refusal;
}

export async function clearKeys(): Promise<boolean> {
  const question = '保存済みのSwitchBotトークンと秘密鍵を削除しますか？';
  if (!(await appConfirm(question, { okLabel: '削除する', danger: true }))) return false;
  const answers = await Promise.all([
    place.inProgram && tell('POST', `${HERE}/config`, { body: { clearToken: true, clearSecret: true } }),
    SITE && tell('POST', `${SITE}/config/clear`),
  ]);
  const refusal = answers.find((answer) => answer && !answer.ok);
  await keys.read();
  if (refusal) pcToast(failureText({ ...refusal, message: '' }, 'SwitchBotの連携を解除できませんでした'));
  return !refusal;
}

/** All devices of the account, to see whether the keys are right. */
export async function askDevices(): Promise<readonly SwitchbotDevice[] | string> {
  const answer = await ask<{ devices?: readonly SwitchbotDevice[] }>('GET', `${baseWithKeys()}/devices`);
  return answer.ok ? (answer.data.devices ?? []) : reasonOf(answer, '取得できませんでした');
}
