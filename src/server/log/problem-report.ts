import { open } from 'node:fs/promises';
import { release } from 'node:os';
import { basename, join } from 'node:path';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import type { Express } from 'express';
import { errorText } from '../../common/error-text.ts';
import { readJson } from '../../common/read-json.ts';
import { cutText, textOf } from '../../rules/text.ts';
import { asRecord, isRecord } from '../../rules/values.ts';
import { askSite } from '../lib/ask-site.ts';
import { endOfFile } from '../lib/end-of-file.ts';
import type { Services } from '../services.ts';

/** What the makers need to find out why something went wrong: the newest logs and the rules, without any secret. */

type Sources = Pick<Services, 'account' | 'config' | 'db' | 'log' | 'mcPool' | 'modInstaller'>;

const SESSION_LOGS = 2;
const BUG_REPORT_LOG_TAIL_BYTES = 5 * 1024 * 1024;
const GAME_FOLDERS = 3;
const GAME_LINES = 200;
const LONGEST_NOTE = 2000;
const SENDING_LIMIT_MS = 30_000;

/** Only the game's own log tells which commands found nobody, and which plugins don't run. */
const TELLING = /AsPlayerBridge|Could not load|Unknown command|Error occurred while enabling|plugin.*disabl/i;

export function mountProblemReport(app: Express, services: Sources & Pick<Services, 'gate'>): void {
  const { log } = services;
  app.post(['/api/bug-report', '/api/web/bug-report'], services.gate.requireAuth, async ({ body }, response) => {
    try {
      const reportId = await sendReport(services, cutText(textOf(asRecord(body).memo ?? ''), LONGEST_NOTE));
      log.log('app', `不具合報告の送信に成功 reportId=${reportId ?? '(なし)'}`);
      response.json({ success: true, reportId });
    } catch (error) {
      log.warn('app', `不具合報告の送信に失敗: ${errorText(error)}`);
      response.status(502).json({ error: '送信に失敗しました。時間をおいて再度お試しください' });
    }
  });
}

/** Gives the id under which the makers have it, if they tell one. */
async function sendReport(services: Sources, reportNote: string): Promise<unknown> {
  const { account, config, db, log } = services;
  const files = (await log.getRecentSessionFiles(SESSION_LOGS)).reverse();
  const texts = [await sessionLogs(files), await gameLogs(services), await modReport(services)];
  const text = texts.map(log.masked).join('');
  const settings = db.getSetsForUser().map(({ id, name, actions }) => ({ id, name, actions: actions.map(ruleOf) }));
  const { version } = readJson(join(config.PROGRAM_DIR, 'package.json'));
  const meta = {
    appVersion: textOf(version ?? ''),
    os: `${process.platform} ${release()}`,
    tiktokId: db.getStreamerProfile(account.findAccount() ?? 0)?.tiktokId || null,
    reportNote,
  };
  log.log('app', `不具合報告を送信します（ログ${files.length}ファイル・セット${settings.length}件）`);
  // Packed elsewhere: a gift that comes meanwhile doesn't wait.
  const logs = (await promisify(gzip)(text)).toString('base64');
  const report = { token: config.AUTH_TOKEN, meta, settings, logs };
  const said = await askSite(config, '/api/bug-report', report, { timeLimitMs: SENDING_LIMIT_MS });
  if (!isRecord(said)) throw new Error('JSONではない応答');
  return said.reportId ?? said.id ?? null;
}

type Rule = ReturnType<Services['db']['getActionsForSet']>[number];

function ruleOf({ id, name, device, triggerType, triggerData, showName, showFirework }: Rule) {
  return { id, name, device, triggerType, triggerData, showName, showFirework };
}

const title = (text: string) => `===== ${text} =====\n`;

async function sessionLogs(files: readonly string[]): Promise<string> {
  const texts = files.map(async (file) => {
    const end = await endOfFile(file, BUG_REPORT_LOG_TAIL_BYTES);
    const text = end ? `${end.isWhole ? '' : '…(先頭省略)…\n'}${end.text}` : '(読込失敗)';
    return `${title(basename(file))}${text}\n`;
  });
  return (await Promise.all(texts)).join('');
}

async function gameLogs({ db, mcPool }: Sources): Promise<string> {
  try {
    const running = mcPool.getRunningManager();
    const sets = db.getSetsForUser().slice(0, GAME_FOLDERS);
    let text = '';
    for (const { serverDir } of running ? [running] : sets.map(({ id }) => mcPool.getManager(id))) {
      const lines = await tellingLines(join(serverDir, 'logs', 'latest.log'));
      if (lines.length > 0) text += `${title(`MCサーバーログ抜粋 (${basename(serverDir)})`)}${lines.join('\n')}\n`;
    }
    return text;
  } catch (error) {
    return title(`MCサーバーログ抜粋: 取得失敗 (${errorText(error)})`);
  }
}

/** The last of them. Read piece by piece: after a long evening the log is larger than the memory that it would take. */
async function tellingLines(path: string): Promise<string[]> {
  const lines: string[] = [];
  const file = await open(path).catch((error) => {
    if (error.code === 'ENOENT') return null;
    throw error;
  });
  for await (const line of file?.readLines() ?? []) {
    if (!TELLING.test(line)) continue;
    lines.push(line);
    if (lines.length > GAME_LINES) lines.shift();
  }
  return lines;
}

async function modReport({ modInstaller }: Sources): Promise<string> {
  return modInstaller
    .reportText()
    .catch((error: NodeJS.ErrnoException) => title(`ゲームの Mod: 取得失敗 (${error.code ?? '例外'})`));
}
