import type { Socket } from 'socket.io-client';
import { part } from './part.ts';

const POLL_MS = 3000;

/** Connects the lives, with the set and the names that the page shows, and ends them. The log tells how it went. */
export function showConnection(socket: Socket, ask: typeof fetch): void {
  const sites = Array.from(document.querySelectorAll<HTMLElement>('[data-platform]'));
  const post = (address: string, content: object) =>
    ask(address, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(content) });

  async function showState() {
    const response = await ask('/api/live/status');
    const { connected }: { connected: { platform: string }[] } = await response.json();
    for (const site of sites) {
      const isLive = connected.some(({ platform }) => platform === site.dataset.platform);
      const status = site.querySelector('[role=status]');
      if (status) status.textContent = isLive ? '接続済み' : '';
    }
  }
  socket.on('connect', showState);
  // Only the first connection and the last one are reported.
  socket.on('statusUpdate', showState);
  setInterval(() => socket.connected && showState(), POLL_MS);

  // The names also change on the member site.
  socket.on('streamerUpdate', async () => {
    const response = await ask('/api/control/channels');
    for (const [name, channel] of Object.entries<string>(await response.json())) {
      // This leaves alone what the streamer has typed.
      const input = document.querySelector<HTMLInputElement>(`[name=${name}]`);
      if (input) input.defaultValue = channel;
    }
  });

  const setList = part('set', HTMLSelectElement);
  setList.addEventListener('change', () => post('/api/control/open-set', { setId: setList.value }));

  for (const site of sites) {
    const { platform } = site.dataset;
    for (const button of site.querySelectorAll<HTMLElement>('[data-live]')) {
      button.addEventListener('click', async () => {
        const channelId = site.querySelector('input')?.value;
        await post(`/api/live/${button.dataset.live}`, { platform, channelId });
        await showState();
      });
    }
  }
}
