import { showLiveMonitor } from '../../../frame/live-monitor.tsx';

const ADDRESS = '/sub';
const WINDOW = 'qvrLiveMonitor';

/** The site's page that shows the live as it runs, in a window of its own. */
export async function findMonitorHere(): Promise<void> {
  const answer = await fetch(ADDRESS, { method: 'HEAD', cache: 'no-store' }).catch(() => null);
  if (!answer?.ok) return;
  showLiveMonitor(ADDRESS, () => {
    const opened = open(ADDRESS, WINDOW, 'width=1280,height=760');
    opened?.focus();
    return opened !== null;
  });
}
