import { HttpRefusal } from '../../../common/ask-web.ts';
import { textOf } from '../../../rules/text.ts';
import { asList, asRecord } from '../../../rules/values.ts';
import { askSite } from '../../lib/ask-site.ts';
import { httpError } from '../../lib/http-error.ts';
import type { Services } from '../../services.ts';

/** A ready-made set of the member site: a share code, and perhaps a Minecraft world and plugins. */
export interface SiteTemplate {
  id: string;
  name: string;
  hasWorld: boolean;
  hasPlugins: boolean;
}

export async function readTemplates(config: Services['config']): Promise<SiteTemplate[]> {
  const said = await askForPage(config, '/api/templates', { failed: 'テンプレート情報の取得に失敗しました' });
  return asList(said)
    .map(asRecord)
    .map(({ id, name, has_world, has_plugins }) => ({
      id: textOf(id),
      name: textOf(name ?? '').trim(),
      hasWorld: Boolean(has_world),
      hasPlugins: Boolean(has_plugins),
    }));
}

export const TEMPLATE_WORDS = { failed: 'テンプレートの取得に失敗しました', missing: 'テンプレートが見つかりません' };

/** Undefined when the site has answered without one. */
export async function readTemplateCode(config: Services['config'], templateId: string | number): Promise<unknown> {
  const path = `/api/templates/${encodeURIComponent(templateId)}/share-code`;
  return asRecord(await askForPage(config, path, TEMPLATE_WORDS)).share_code;
}

/** Asks the member site. What goes wrong is told in words that a page can show. */
export async function askForPage(
  config: Services['config'],
  path: string,
  { failed, missing }: { failed: string; missing?: string },
): Promise<unknown> {
  try {
    const answer = await askSite(config, path);
    // A proxy's page must not look like an empty list.
    if (answer === undefined) throw new Error('JSONではない応答');
    return answer;
  } catch (error) {
    const status = error instanceof HttpRefusal ? error.status : 502;
    if (status === 401) throw httpError(401, 'ログインが必要です');
    throw status === 404 && missing ? httpError(404, missing) : httpError(502, failed, error);
  }
}
