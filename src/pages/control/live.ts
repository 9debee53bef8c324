import type { io as connectTo, Socket } from 'socket.io-client';
import type { LocalOverlayPayload } from '../../rules/overlay/overlay-payload.ts';
import type { Action, ActionSet } from '../../rules/records.ts';
import { part } from './part.ts';

/** What the page hears and sends on the realtime channel: the sets with their rules, and the numbers on the overlays. */

declare const io: typeof connectTo;

const RETRY_MS = 2000;

const TRIGGER_WORD: Record<string, string> = {
  gift: 'ギフト',
  like: 'いいね',
  follow: 'フォロー',
  subscribe: 'サブスク',
  chat: 'コメント',
  custom: 'カスタム',
};

export function showLive(openSet: string): Socket {
  const socket = io();
  const setList = part('set', HTMLSelectElement);
  let username = '';
  let sets: ActionSet[] = [];
  let awaitsAnswer = false;

  function send(command: string, payload: object) {
    // What is pressed while the server is away must not all run when it is back.
    if (socket.connected) socket.emit(command, { username, ...payload });
  }

  function runByHand(order: object) {
    part('answer').textContent = '';
    awaitsAnswer = true;
    send('manualExecute', order);
  }

  // A server that has started anew refuses the page until the log has been asked for once more.
  socket.on('connect_error', () => {
    if (!socket.active) setTimeout(() => socket.connect(), RETRY_MS);
  });

  function showRules() {
    const set = sets.find(({ id }) => String(id) === setList.value);
    part('rules').replaceChildren(...(set?.actions ?? []).map(ruleLine));
  }

  function ruleLine(rule: Action): HTMLElement {
    const run = element('button', '実行');
    run.setAttribute('aria-label', `${rule.name}を実行`);
    run.addEventListener('click', () => runByHand({ actionId: rule.id }));
    const text = element('p', rule.name || '(名前なし)');
    text.append(element('small', triggerText(rule)));
    const line = element('li');
    line.classList.toggle('off', !rule.enabled);
    line.append(text, run);
    return line;
  }

  socket.on('streamerUpdate', (data: { username: string; sets: ActionSet[] }) => {
    ({ username, sets } = data);
    const chosen = setList.value || openSet;
    setList.replaceChildren(...sets.map(({ id, name }) => new Option(name, String(id), false, String(id) === chosen)));
    showRules();
  });
  setList.addEventListener('change', () => {
    part('answer').textContent = '';
    showRules();
  });

  socket.on('overlay:update', ({ metrics, settings }: LocalOverlayPayload) => {
    const shown: Record<string, number | null> = { ...metrics, goalCurrent: metrics.goalCurrent ?? settings.winGoal };
    for (const number of document.querySelectorAll<HTMLElement>('[data-number]')) {
      number.textContent = String(shown[number.dataset.number ?? ''] ?? 0);
    }
  });

  // Some answers to a press are told to this page alone, so the log doesn't have them.
  socket.on('log', (message: string) => {
    if (!awaitsAnswer || !/^(🎮|⚠️)/u.test(message)) return;
    awaitsAnswer = false;
    part('answer').textContent = message;
  });

  // From the phone: it does what the button here does.
  socket.on('remoteExec', ({ actionId }) => runByHand({ actionId }));

  socket.on('execBlocked', ({ runningSetName, actionSetName, replay }) => {
    const question = `いま起動中のサーバーは別セット「${runningSetName}」です。「${actionSetName}」の演出をこのまま実行しますか？`;
    awaitsAnswer = false;
    if (confirm(question)) runByHand({ ...replay, bypass: true });
  });

  for (const button of document.querySelectorAll<HTMLElement>('[data-command]')) {
    const { command = '', payload = '{}' } = button.dataset;
    button.addEventListener('click', () => send(command, JSON.parse(payload)));
  }
  return socket;
}

function triggerText({ enabled, triggerType, triggerData }: Action): string {
  const { giftName, keyword, threshold, count } = triggerData;
  const detail = giftName || keyword || (threshold && `${threshold}コイン`) || count || '';
  return [TRIGGER_WORD[triggerType] ?? triggerType, detail, enabled ? '' : 'オフ'].filter(Boolean).join(' ・ ');
}

function element(name: string, text = ''): HTMLElement {
  const made = document.createElement(name);
  made.textContent = text;
  return made;
}
