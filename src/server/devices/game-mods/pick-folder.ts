import { httpError } from '../../lib/http-error.ts';
import type { Services } from '../../services.ts';

const LIMIT_MS = 10 * 60_000;

/** Lets the streamer choose a folder in a dialog of the shell. Empty when it was closed without a choice. */
export function createPickFolder(services: Pick<Services, 'config' | 'shell'>) {
  let asked = 0;
  return async (title: string, defaultPath: string): Promise<string> => {
    const { config, shell } = services;
    if (!shell.connected) throw httpError(400, 'フォルダを選ぶ窓はアプリでだけ出せます');
    const id = `pf-${process.pid}-${++asked}`;
    const answer = await shell.ask(
      { type: 'pick-folder', id, title, defaultPath, lang: config.AUTH_UI_LANG },
      LIMIT_MS,
    );
    if (typeof answer !== 'string') throw httpError(400, 'フォルダを選ぶ窓が答えませんでした');
    return answer;
  };
}
