import { errorText } from '../../../common/error-text.ts';
import { asList } from '../../../rules/values.ts';
import type { Services } from '../../services.ts';
import { removeAbandonedArchives } from './assets.ts';

/** Ids of the sets that have all that their templates have for them, or that were in use before this was written. */
const DONE = 'tpl_hydrated';

type Neighbours = Pick<
  Services,
  'account' | 'config' | 'db' | 'emitters' | 'gameServers' | 'log' | 'sitePull' | 'templates'
>;

/**
 * At each start: gets the member site's changes, and then the servers' settings, worlds and plugins of sets that came
 * from templates. One set after the other, while everything else runs. Never fails.
 */
export async function hydrateSetsFromSiteOnce(services: Neighbours): Promise<void> {
  const { account, config, log } = services;
  if (!config.AUTH_TOKEN) return;
  try {
    await account._localUserReady;
  } catch (error) {
    log.warn('hydrate', `起動時の取り込みに失敗: ${errorText(error)}`);
    return;
  }
  try {
    leaveUsedSetsAlone(services);
    await services.sitePull.syncPullOnce('startup');
    await fillSets(services);
    await removeAbandonedArchives();
  } catch (error) {
    log.warn('initial-sets', `予期せぬエラー（無視して続行）: ${errorText(error)}`);
  }
}

/** Before the first changes arrive: what they bring is new. */
function leaveUsedSetsAlone({ db, gameServers }: Neighbours) {
  if (db.getSetting(DONE) !== null) return;
  const used = db.getAllActionSets().filter(({ id }) => gameServers.mcSetHasFiles(id));
  db.setSetting(DONE, JSON.stringify(used.map(({ id }) => id)));
  if (used.length > 0) {
    console.log(`[initial-sets] 既に中身があるセット ${used.length} 件は対象外にしました（ワールド/設定を守る）`);
  }
}

async function fillSets({ db, emitters, log, templates }: Neighbours) {
  const done = new Set(doneSets(db.getSetting(DONE)));
  let filled = 0;
  for (const { id, name } of db.getAllActionSets()) {
    if (done.has(id)) continue;
    const templateId = db.getSourceTemplateId(id);
    if (templateId !== null) {
      let isWhole = true;
      try {
        await templates.ensureServerSpecFromTemplate(id, templateId);
      } catch (error) {
        isWhole = false;
        log.warn('initial-sets', `サーバー設定の取得に失敗（次回やり直す）: ${name} - ${errorText(error)}`);
      }
      if (!(await templates.fetchTemplateAssetsForSet(id, templateId))) {
        isWhole = false;
        log.warn('initial-sets', `ワールド/プラグインを取得できなかった（次回やり直す）: ${name}`);
      }
      if (!isWhole) continue;
      filled++;
    }
    done.add(id);
    db.setSetting(DONE, JSON.stringify([...done]));
  }
  if (filled === 0) return;
  emitters.emitSettings();
  console.log(`[initial-sets] テンプレ由来のセット ${filled} 件を補完しました`);
}

function doneSets(stored: string | null): readonly unknown[] {
  try {
    return asList(JSON.parse(stored ?? ''));
  } catch {
    return [];
  }
}
