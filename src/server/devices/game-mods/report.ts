import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Manifest } from './manifest.ts';
import type { InstalledMod } from './mod-installer.ts';
import { endOfLog } from './mod-log.ts';

const LAST_CHARACTERS = 6000;
const LAST_LINES = 150;
const TELLING = /error|warn|lua|plumivo|TDB Version|exception/i;

/** How it looks in a game whose mod a framework loads. Nothing in it says where the streamer keeps their games. */
export async function reportOf(mod: Manifest, here: InstalledMod): Promise<string> {
  try {
    return withoutPlaces(await describe(mod, here));
  } catch (error) {
    return `===== ゲームの Mod: ${mod.id}: 取得失敗 (${(error as NodeJS.ErrnoException).code ?? '例外'}) =====`;
  }
}

async function describe({ id, target, script, alive, log, reports }: Manifest, here: InstalledMod): Promise<string> {
  const { dir, version, framework } = here;
  const programs = readdirSync(dir).filter((name) => /\.exe$/i.test(name));
  const writtenAt = (path: string) => path && statSync(join(dir, path), { throwIfNoEntry: false })?.mtimeMs;
  const aliveAt = writtenAt(alive);
  const lines = log ? (await endOfLog(join(dir, log))).split(/\r?\n/).filter((line) => TELLING.test(line)) : [];
  const files = reports.map(async (path) => [
    `--- ${path}`,
    (await endOfLog(join(dir, path), LAST_CHARACTERS * 4)).slice(-LAST_CHARACTERS),
  ]);
  return [
    `===== ゲームの Mod: ${id} ${version} =====`,
    `プログラム: ${programs.join(', ') || 'なし'}`,
    `REFramework を入れた人: ${framework === 'app' ? 'このアプリ' : '本人'}`,
    `スクリプト: ${writtenAt(join(target, script)) ? 'あり' : 'なし'}`,
    `動作の印: ${aliveAt ? `${Math.round((Date.now() - aliveAt) / 1000)}秒前` : 'なし'}`,
    ...(await Promise.all(files)).flat(),
    ...(lines.length > 0 ? [`--- ${log}`, ...lines.slice(-LAST_LINES)] : []),
  ].join('\n');
}

/** A path may hold blanks. It ends where a letter comes that Windows allows in no file name. */
function withoutPlaces(text: string): string {
  return text.replace(/\b[A-Za-z]:[\\/][^\r\n<>:"|?*]*/g, '<場所>');
}
