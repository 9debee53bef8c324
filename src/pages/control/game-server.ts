/*
 * Keeps the server panel in step with the set chosen in the list, and turns presses into requests.
 * State arrives by two paths, the answer to askState and the socket's events, and both end in
 * showState, which drops what belongs to another set. A press goes through press, which reports
 * only failures and questions: a successful answer changes nothing here, since the state is drawn
 * from those two paths alone.
 */
import type { Socket } from 'socket.io-client';
import { addLines } from './lines.ts';
import { part } from './part.ts';

const STATE_WORD: Record<string, string> = {
  stopped: '停止中',
  downloading: 'ダウンロード中',
  starting: '起動中…',
  running: '稼働中',
  stopping: '停止しています…',
};

/** What can be pressed in which state. */
const USES: Record<string, string[]> = {
  start: ['stopped'],
  stop: ['downloading', 'starting', 'running'],
  reset: ['stopped', 'starting', 'running'],
  'import-world': ['stopped'],
};

interface ServerInfo {
  setId: number;
  status: string;
  phase: string | null;
}

/** The Minecraft server of the set that the page shows. */
export function showGameServer(socket: Socket, ask: typeof fetch): void {
  const setList = part('set', HTMLSelectElement);
  const buttons = document.querySelectorAll<HTMLButtonElement>('[data-game]');
  const world = part('world-path', HTMLInputElement);
  const failure = part('game-failure');

  // The list's value is a string, so the numeric id is converted first: 7 matches '7'. The same
  // test drops a late answer to askState when another set was chosen in the meantime.
  function showState({ setId, status, phase }: ServerInfo) {
    if (String(setId) !== setList.value) return;
    // A phase wins over the word for the status, and a status without a word is shown raw:
    // 'starting' with a null phase gives 起動中….
    part('game-state').textContent = phase ?? STATE_WORD[status] ?? status;
    part('game-state').dataset.status = status;
    // It runs after all: what went wrong on the way is over.
    if (status === 'running') failure.textContent = '';
    // An unknown status matches no list and disables every button. With 'starting', stop and reset
    // can be pressed, start and import-world can't.
    for (const button of buttons) button.disabled = !USES[button.dataset.game ?? '']?.includes(status);
  }

  async function askState() {
    // The list may still be empty when the socket connects; there is then no id to ask for.
    if (!setList.value) return;
    const response = await ask(`/api/mc-server/info?setId=${setList.value}`);
    showState(await response.json());
  }
  socket.on('connect', askState);
  // The first one brings the sets.
  socket.on('streamerUpdate', askState);
  setList.addEventListener('change', () => {
    // The lines don't carry their set, so the old set's log must go before the new one's lines are
    // added.
    part('game-lines').replaceChildren();
    failure.textContent = '';
    return askState();
  });
  socket.on('mcStatus', showState);
  socket.on('mcDownloadProgress', ({ setId, pct }) => {
    showState({ setId, status: 'downloading', phase: `${STATE_WORD.downloading} ${pct}%` });
  });

  socket.on('mcServerLog', ({ setId, msg }) => {
    if (String(setId) !== setList.value) return;
    const line = document.createElement('li');
    line.textContent = msg;
    addLines(part('game-lines'), [line]);
  });
  socket.on('mcServerError', ({ message }) => showFailure(message));

  function showFailure(message: string) {
    failure.textContent = /^[⚠❌]/.test(message) ? message : `❌ ${message}`;
  }

  for (const button of buttons) {
    button.addEventListener('click', async () => {
      const deed = button.dataset.game ?? '';
      const warning = `「${setList.selectedOptions[0]?.text}」のワールドを消して、最初の状態に戻します。よろしいですか？`;
      if (deed === 'reset' && !confirm(warning)) return;
      failure.textContent = '';
      // Windows copies a path with quotes around it.
      const worldPath = world.value.trim().replace(/^"(.*)"$/, '$1');
      if (deed === 'import-world' && !worldPath) return world.focus();
      // This catches a failed request as well as an answer that isn't JSON.
      await press(deed, { setId: setList.value, worldPath }).catch(() => showFailure('サーバーから返事がありません'));
    });
  }

  async function press(deed: string, order: object) {
    // Without the usual time limit: a large world takes its time.
    const response = await fetch(`/api/mc-server/${deed}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(order),
    });
    const { error, message } = await response.json();
    if (error === 'live-set-mismatch') {
      // After a yes, the same order goes out again with force added. Awaiting it lets a failure of
      // the second request reach the caller's catch too.
      if (confirm(`${message}\n続けますか？`)) await press(deed, { ...order, force: true });
    } else if (error) {
      showFailure(error);
    }
  }
}
