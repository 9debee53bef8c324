/**
 * A PC game in small, which takes what viewers' gifts set off. The program installs this very file, alone, and starts it.
 * What happens in it is told in the practice room.
 */
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';

const startedBy = process.ppid;
const { PRACTICE_GAME_PORT, PRACTICE_GAME_ENDS, PRACTICE_ROOM } = process.env;
/** Whoever knows it may shake the ground. */
const KEY = 'Bearer quakefold-listener';
const PICKS: Record<string, string> = { tremor: '地震', lava: '噴火', repair: '修理' };

const server = createServer(async (request, response) => {
  let body = '';
  for await (const piece of request) body += piece;
  if (request.headers.authorization !== KEY) {
    response.writeHead(401).end();
    return;
  }
  const { action, amount, from } = JSON.parse(body);
  const isKnown = Object.hasOwn(PICKS, action);
  response.writeHead(isKnown ? 200 : 400).end();
  if (isKnown) tell(`${PICKS[action]} ×${amount}（${from}）`);
});
const listen = () => server.listen(Number(PRACTICE_GAME_PORT ?? 54320), 'localhost');
server.once('listening', () => {
  // So that a test can find and end it.
  writeFileSync(join(import.meta.dirname, 'pid'), String(process.pid));
  tell('起動しました');
});
// Any program may have the port for a moment.
server.on('error', () => setTimeout(listen, 500));
listen();

function tell(what: string) {
  const headers = { 'content-type': 'application/json' };
  const told = { method: 'POST', headers, body: JSON.stringify({ by: 'Quakefold', what }) };
  if (PRACTICE_ROOM) fetch(`${PRACTICE_ROOM}/happened`, told).catch(() => {});
}

if (PRACTICE_GAME_ENDS) {
  setInterval(() => {
    if (process.ppid !== startedBy) process.exit();
    // Windows names it for ever. Once it has gone, this fails and ends the game.
    process.kill(startedBy, 0);
  }, 1000);
}
