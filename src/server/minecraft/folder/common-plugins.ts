import { mkdirSync, readdirSync, rmSync, statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { errorText } from '../../../common/error-text.ts';
import { replaceLargeFile } from '../../../common/write-file.ts';
import type { TellLine } from './index.ts';

/** The plugins that every server gets, by how the names of their jars begin. */
export const COMMON_PLUGIN_PREFIXES = ['ViaVersion-', 'ViaBackwards-', 'AsPlayerBridge-', 'QVRMetrics-', 'QVRSkins-'];

/** The prefix of the common plugin that a jar holds. Some archives carry it without a version in its name. */
export function commonPrefixOf(file: string): string | undefined {
  return COMMON_PLUGIN_PREFIXES.find((prefix) => file.startsWith(prefix) || file === `${prefix.slice(0, -1)}.jar`);
}

export interface PluginSources {
  /** The jars that ship with the program. */
  shipped: string;
  /** Newer ones, fetched since. */
  cache: string;
}

/** Puts one version of each common plugin in. The game's plugins and the streamer's own are never touched. */
export async function _copyPlugins(serverDir: string, sources: PluginSources, log: TellLine): Promise<void> {
  const plugins = join(serverDir, 'plugins');
  mkdirSync(plugins, { recursive: true });
  for (const [name, { folder, label }] of chooseJars(sources)) {
    try {
      const source = join(folder, name);
      const target = join(plugins, name);
      if (statSync(target, { throwIfNoEntry: false })?.size !== statSync(source).size) {
        await replaceLargeFile(target, await readFile(source));
        log(`  配置: ${name}（${label}）`);
      }
      // Of two versions the server loads neither for certain. The old one goes last, or a failure would leave none.
      removeOtherVersions(plugins, name, log);
    } catch (error) {
      log(`⚠️ 共通プラグインのコピーに失敗しました（${name}）: ${errorText(error)}`);
    }
  }
  log('ℹ️ 自前プラグインの起動時配布はスキップしました（カテゴリ取得で配置済みのものを使用）');
}

/** Deletes the jars of the same common plugin under other names. */
export function removeOtherVersions(folder: string, jar: string, log: TellLine): void {
  const prefix = commonPrefixOf(jar);
  if (!prefix) return;
  for (const old of jarsIn(folder)) {
    if (old === jar || commonPrefixOf(old) !== prefix) continue;
    rmSync(join(folder, old));
    log(`  🗑️ 旧バージョンを削除しました: ${old}`);
  }
}

/** Every shipped jar, but for a plugin of which a fetched one is there. */
function chooseJars({ shipped, cache }: PluginSources) {
  const shippedJars = jarsIn(shipped);
  const chosen = new Map(shippedJars.map((name) => [name, { folder: shipped, label: '同梱' }]));
  for (const name of jarsIn(cache)) {
    const prefix = commonPrefixOf(name);
    for (const other of shippedJars) if (prefix && commonPrefixOf(other) === prefix) chosen.delete(other);
    chosen.set(name, { folder: cache, label: 'キャッシュ' });
  }
  return chosen;
}

function jarsIn(folder: string): string[] {
  try {
    const entries = readdirSync(folder, { withFileTypes: true });
    return entries.filter((entry) => entry.isFile() && entry.name.endsWith('.jar')).map(({ name }) => name);
  } catch {
    return [];
  }
}
