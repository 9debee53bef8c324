import type { Socket } from 'socket.io-client';
import { part } from './part.ts';

const POLL_MS = 3000;

interface LiveStatus {
  connected: { platform: string }[];
  liveSetName?: string;
}

/** Connects the lives, with the set and the names that the page shows, and ends them. The log tells how it went. */
export function showConnection(socket: Socket, ask: typeof fetch): void {
  const setList = part('set', HTMLSelectElement);
  const sites = Array.from(document.querySelectorAll<HTMLElement>('[data-platform]'));
  const post = (address: string, content: object) =>
    ask(address, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(content) });

  async function showState() {
    const response = await ask('/api/live/status');
    const { connected, liveSetName }: LiveStatus = await response.json();
    for (const site of sites) {
      const isLive = connected.some(({ platform }) => platform === site.dataset.platform);
      const status = site.querySelector('[role=status]');
      if (status) status.textContent = isLive ? '接続済み' : '';
      const connect = site.querySelector<HTMLButtonElement>('[data-live=connect]');
      if (connect) connect.disabled = isLive;
    }
    const shownSet = setList.selectedOptions[0]?.text;
    const isOther = shownSet && liveSetName && liveSetName !== shownSet;
    part('live-set').textContent = isOther
      ? `配信中のセットは「${liveSetName}」です。このセットは次の配信から使われます`
      : '';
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

  setList.addEventListener('change', async () => {
    await post('/api/control/open-set', { setId: setList.value });
    await showState();
  });

  for (const site of sites) {
    const { platform } = site.dataset;
    site.querySelector('input')?.addEventListener('keydown', (event) => {
      // While Japanese is being typed, the key only ends a word.
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      site.querySelector<HTMLElement>('[data-live=connect]')?.click();
    });
    for (const button of site.querySelectorAll<HTMLElement>('[data-live]')) {
      button.addEventListener('click', async () => {
        const channelId = site.querySelector('input')?.value;
        await post(`/api/live/${button.dataset.live}`, { platform, channelId });
        await showState();
      });
    }
  }
}
