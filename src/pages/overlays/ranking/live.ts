import { ask } from '../shared/poll.ts';
import { rankingAddress, render } from './intake.ts';
import { renderRows } from './list.ts';
import { fitOnNextFrame, keepFitted } from './scale.ts';

const POLL_MS = 3000;

/** On stream, or in the my-screen layout. */
export function startLive(polls: boolean): void {
  // Empty ranks, until there is data.
  renderRows([]);
  if (polls) {
    poll();
    setInterval(poll, POLL_MS);
  }
  keepFitted();
  fitOnNextFrame();
  document.fonts.ready.then(fitOnNextFrame);
}

async function poll(): Promise<void> {
  const answer = await ask(rankingAddress());
  if (answer.kind === 'data') render(answer.data);
}
