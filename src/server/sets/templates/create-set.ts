import { existsSync } from 'node:fs';
import { errorText } from '../../../common/error-text.ts';
import { httpError } from '../../lib/http-error.ts';
import { downloadTemplateAssets, tellPhase } from './assets.ts';
import type { TemplateNeighbours } from './index.ts';
import { readTemplateCode, readTemplates } from './site-templates.ts';

/** Lets nobody else work on the set's world and plugins meanwhile. */
type Alone = (setId: number, work: () => Promise<boolean>) => Promise<boolean>;

export function createFromTemplate(services: TemplateNeighbours, alone: Alone) {
  const { config, db } = services;
  const _templateCreating = new Set<string>();

  async function create(templateId: string): Promise<{ setId: number; name: string }> {
    tellPhase(services, templateId, null, 'テンプレート情報を取得中…');
    const template = (await readTemplates(config)).find(({ id }) => id === templateId);
    if (!template) throw httpError(404, 'テンプレートが見つかりません');
    tellPhase(services, templateId, null, '共有コードを取得中…');
    const parsed = services.shareCodes.parseShareCode(await readTemplateCode(config, templateId));

    const set = services.shareCodes.storeSet(parsed, Number(templateId) || null);
    const { setId } = set;
    const tell = (phase: string) => tellPhase(services, templateId, setId, phase);
    // The streamer may have brought worlds from another computer since the program's start.
    const isOlderFolder = existsSync(services.mcPool.getManager(setId).serverDir);
    await alone(setId, async () => {
      try {
        await downloadTemplateAssets(services, setId, template, tell);
        return true;
      } catch (error) {
        db.deleteActionSet(setId);
        if (!isOlderFolder) await services.setRemoval.deleteServer(setId);
        await services.mcPool.removeManager(setId);
        services.emitters.emitSettings();
        throw error;
      }
    });
    tell('完了');
    services.emitters.emitSettings();
    return set;
  }

  return async (templateId: string) => {
    if (_templateCreating.has(templateId)) throw httpError(409, 'このテンプレートは現在作成処理中です');
    if (services.account.findAccount() === null) throw httpError(401, 'ユーザーが見つかりません');
    _templateCreating.add(templateId);
    try {
      return await create(templateId);
    } catch (error) {
      if (error instanceof Error && 'status' in error) throw error;
      throw httpError(502, errorText(error) || 'テンプレートの作成に失敗しました');
    } finally {
      _templateCreating.delete(templateId);
    }
  };
}
