import { type Answer, ask, type RequestOptions } from '../../saving/request.ts';

/** What the local server says for a site that gave no answer, or none that can be read. */
const SILENT = 'failed';

/**
 * Asks the store, which lies at the member site. `message` says why it failed, in the site's own words if it has any. A
 * site that doesn't answer counts as no answer, and not as one of the local server's.
 */
export async function askStore<Data = Readonly<Record<string, unknown>>>(
  method: 'GET' | 'POST' | 'PUT',
  path: string,
  options?: RequestOptions,
): Promise<Answer<Data>> {
  const answer = await ask<Data>(method, `/api/web/store/${path}`, options);
  if (answer.ok) return answer;
  const { error } = answer.data;
  const isSilent = answer.status === 0 || (answer.status === 502 && error === SILENT);
  const words = typeof error === 'string' && error !== SILENT ? error : '';
  return { ...answer, status: isSilent ? 0 : answer.status, data: { ...answer.data, error: words }, message: words };
}
