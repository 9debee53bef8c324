import type { Socket } from 'socket.io-client';
import { part } from './part.ts';

/** Connects TikTok, with the set and the id that the page shows, and ends it. How it went is told in the log. */
export function showConnection(socket: Socket, ask: typeof fetch): void {
  const post = (address: string, content: object) =>
    ask(address, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(content) });

  async function showState() {
    const response = await ask('/api/live/status');
    const { state } = await response.json();
    part('live-state').textContent = state === 'connected' ? '接続しています' : '';
  }
  socket.on('connect', showState);
  socket.on('statusUpdate', showState);

  const setList = part('set', HTMLSelectElement);
  setList.addEventListener('change', () => post('/api/control/open-set', { setId: setList.value }));

  const tiktokId = document.querySelector<HTMLInputElement>('[name=tiktokId]');
  for (const button of document.querySelectorAll<HTMLElement>('[data-live]')) {
    button.addEventListener('click', () =>
      post(`/api/live/${button.dataset.live}`, { platform: 'tiktok', channelId: tiktokId?.value }),
    );
  }
}
