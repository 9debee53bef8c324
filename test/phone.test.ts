import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type PracticeRcon, startPracticeRcon } from '../practice/rcon.ts';
import { type PracticeSite, startPracticeSite } from '../practice/site.ts';
import { connected, usePractice } from './browser.ts';
import { fetch } from './fetch.ts';
import { cleanUp, startTestServer, type TestServer } from './server.ts';
import { signIn } from './sign-in.ts';

/** What the streamer presses on the phone, through the member site to the game and back. */

const pages = usePractice(() => startPracticeSite({ token: 'test-token' }));
let site: PracticeSite;
let game: PracticeRcon;
let server: TestServer;

beforeAll(async () => {
  site = pages.practice;
  game = await startPracticeRcon({ players: ['local-user'] });
  server = await startTestServer({
    env: { QVR_SITE_URL: site.url, RCON_HOST: game.host, RCON_PASSWORD: game.password },
  });
  await vi.waitFor(async () => {
    expect(game.commands).toContain('op local-user');
    expect(await phone()).toMatchObject({ isConnected: true });
  }, 10_000);
});
afterAll(async () => {
  await cleanUp();
  await game?.close();
});

interface PhoneState {
  numbers: { win: number; goal: number };
  lines: string[];
  rules: { id: number; name: string; set_id: number }[];
  sets: { id: number }[];
}

async function phone(): Promise<PhoneState> {
  return (await fetch(`${site.url}/phone/state`)).json() as Promise<PhoneState>;
}
/** Gives what the phone shows when it hasn't worked. */
async function press(event: string, payload = {}): Promise<string> {
  const headers = { 'content-type': 'application/json' };
  const body = JSON.stringify({ event, payload });
  const answer = await fetch(`${site.url}/phone/press`, { method: 'POST', headers, body });
  return ((await answer.json()) as { message: string }).message;
}

test('a rule runs on the newest page of the streamer, once, and the next live keeps its set', async () => {
  const { rules, sets } = await phone();
  const rule = rules.find(({ name }) => name === '焼き鳥の差し入れ');
  const run = () => press('action:exec', { actionId: rule?.id });
  expect(await run()).toMatch('PCアプリの画面が開いていません');
  expect(await press('action:exec', { actionId: 999 })).toMatch('まだPCアプリに同期されていません');

  const own = await signIn(server.url);
  const other = sets.find(({ id }) => id !== rule?.set_id);
  await own.ask(`web/sets/${other?.id}/active`, {});
  const effects = () => game.commands.filter((command) => command.includes('cooked_chicken')).length;
  for (const times of [1, 2]) {
    // The second is open beside the first.
    const page = await pages.open(server.url);
    await connected(page);
    expect(await run()).toBe('');
    await vi.waitFor(() => expect(effects()).toBe(times));
  }
  expect(await (await own.ask('web/active-set')).json()).toEqual({ setId: other?.id });
});

test('win and goal follow the phone, and it hears what could not be done', async () => {
  const numbers = async () => (await phone()).numbers;
  const { goal } = await numbers();
  expect(await press('app:adjust-counter', { kind: 'win', delta: 3 })).toBe('');
  expect(await press('app:adjust-counter', { kind: 'goal', delta: '-1' })).toBe('');
  await vi.waitFor(async () => expect(await numbers()).toEqual({ win: 3, goal: goal - 1 }));
  expect(await press('app:reset-counters')).toBe('');
  await vi.waitFor(async () => expect(await numbers()).toEqual({ win: 0, goal }));
  expect(await press('app:adjust-counter', { kind: 'win', delta: 0.4 })).not.toBe('');
  expect(await press('app:reset-metrics', { kind: 'everything' })).not.toBe('');
  expect((await phone()).lines).toContainEqual(
    expect.stringMatching(/^✏️ win を \+3 補正しました（セット .+・会員サイトから）$/),
  );
});
