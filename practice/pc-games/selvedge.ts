/**
 * A game that the streamer has from Steam, in small. Like all games of its engine it loads the scripts that its
 * `override.cfg` names, and writes down what goes wrong with them.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

const startedBy = process.ppid;
const { PRACTICE_GAME_ENDS, PRACTICE_ROOM } = process.env;
const here = import.meta.dirname;
const config = join(here, 'override.cfg');
const scripts = existsSync(config) ? readFileSync(config, 'utf8').matchAll(/="\*res:\/\/(.+)"/g) : [];

writeFileSync(join(here, 'godot.log'), 'Godot Engine\n');
// So that a test can find and end it.
writeFileSync(join(here, 'pid'), String(process.pid));
tell('起動しました');
for (const [, path = ''] of scripts) {
  try {
    (await import(pathToFileURL(join(here, path)).href)).load(tell);
  } catch (error) {
    writeFileSync(join(here, 'godot.log'), `SCRIPT ERROR: ${error}\n   at: res://${path}:1\n`);
  }
}

function tell(what: string) {
  const headers = { 'content-type': 'application/json' };
  const told = { method: 'POST', headers, body: JSON.stringify({ by: 'Selvedge', what }) };
  if (PRACTICE_ROOM) fetch(`${PRACTICE_ROOM}/happened`, told).catch(() => {});
}

setInterval(() => PRACTICE_GAME_ENDS && process.ppid !== startedBy && process.exit(), 1000);
