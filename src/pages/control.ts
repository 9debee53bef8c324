/** The plain page that the streamer works with until the editor takes its place. */
import { offerAddresses } from './control/addresses.ts';
import { showConnection } from './control/connection.ts';
import { showGameServer } from './control/game-server.ts';
import { addLines } from './control/lines.ts';
import { showLive } from './control/live.ts';
import { part } from './control/part.ts';

const POLL_MS = 3000;
const BURST_MS = 200;
const TIME_LIMIT_MS = 20_000;

const ask: typeof fetch = async (address, init) => {
  const response = await fetch(address, { ...init, signal: AbortSignal.timeout(TIME_LIMIT_MS) });
  // Signed out, perhaps in another window: the same address now shows how to sign in.
  if (response.status === 401) location.reload();
  return response;
};

// The controls

const saved: Record<string, string> = JSON.parse(part('saved').textContent ?? '{}');
for (const input of document.querySelectorAll('input')) input.defaultValue = saved[input.name] ?? '';
for (const form of document.forms) {
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    if (event.submitter instanceof HTMLButtonElement) post(form, event.submitter);
  });
}
const socket = showLive(String(saved.setId));
showConnection(socket, ask);
showGameServer(socket, ask);
offerAddresses();

async function post(form: HTMLFormElement, button: HTMLButtonElement) {
  const output = form.querySelector('output');
  if (!output) return;
  button.disabled = true;
  output.textContent = '';
  const failure = await postFields(form, button).catch(() => 'サーバーから返事がありません');
  output.textContent = failure ? `❌ ${failure}` : '✅ 完了しました';
  output.className = failure ? 'failed' : '';
  button.disabled = false;
  button.focus();
}

/** Resolves with what went wrong, or with nothing. */
async function postFields(form: HTMLFormElement, button: HTMLButtonElement): Promise<string> {
  const fields = new FormData(form);
  if (button.name) fields.append(button.name, button.value);
  const response = await ask(form.action, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(Object.fromEntries(fields)),
  });
  const answer = await response.json();
  if (response.ok && answer.success !== false && answer.ok !== false) return '';
  return `失敗しました：${answer.error ?? response.status}`;
}

// The log

let lastSeen = 0;

async function showNewLines() {
  const response = await ask(`/api/web/app-log?since=${lastSeen}`);
  const { lines, lastId }: { lines: { msg: string; at: string }[]; lastId: number } = await response.json();
  const startedAnew = lastId < lastSeen;
  lastSeen = startedAnew ? 0 : lastId;
  if (startedAnew) return;

  const shown = lines.map(({ msg, at }) => logLine(msg, new Date(at)));
  addLines(part('lines'), shown);
}

function logLine(message: string, at: Date): HTMLElement {
  const time = document.createElement('time');
  time.textContent = at.toLocaleTimeString('ja-JP', { hour: '2-digit', minute: '2-digit', second: '2-digit' });
  const text = document.createElement('span');
  text.textContent = message;
  const line = document.createElement('li');
  line.append(time, text);
  return line;
}

/** What the page shows of the server's state may be wrong while the server doesn't answer. */
function showWhetherLost(isLost: boolean) {
  part('lost').hidden = !isLost;
  for (const id of ['controls', 'set-rules', 'game-state', 'game']) part(id).inert = isLost;
}

let look = () => {};
socket.on('log', () => look());
socket.on('disconnect', () => look());

async function watchLog() {
  for (;;) {
    const news = new Promise<void>((resolve) => {
      look = resolve;
      setTimeout(resolve, POLL_MS);
    });
    await showNewLines().then(
      () => showWhetherLost(false),
      () => showWhetherLost(true),
    );
    await news;
    // A gift brings several lines.
    await new Promise((resolve) => setTimeout(resolve, BURST_MS));
  }
}
watchLog();
