/** The mod: with it, viewers weave along. */
import { createServer } from 'node:http';

const PICKS: Record<string, string> = { thread: '糸が切れる', cat: '猫が布で遊ぶ' };

export function load(tell: (what: string) => void): void {
  const server = createServer(async (request, response) => {
    let body = '';
    for await (const piece of request) body += piece;
    if (request.headers.authorization !== 'Bearer selvedge-mod') {
      response.writeHead(401).end();
      return;
    }
    const { action, amount, from } = JSON.parse(body);
    response.writeHead(200).end();
    tell(`${PICKS[action] ?? action} ×${amount}（${from}）`);
  });
  server.listen(Number(process.env.PRACTICE_MOD_PORT ?? 54321), 'localhost');
}
