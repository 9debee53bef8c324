import { type Answer, ask, type Failure, reasonOf } from '../../saving/request.ts';

/** Has the member site do something. It says in so many words when that is done. */
export async function order<Data = Record<string, unknown>>(path: string, body: object): Promise<Answer<Data>> {
  const answer = await ask<Data & { ok?: boolean; message?: string }>('POST', path, { body });
  if (!answer.ok || answer.data.ok) return answer;
  return { ...answer, ok: false, data: {}, message: answer.data.message ?? '' };
}

/** The site's own words for it, or `text`. */
export function whyNot(answer: Failure, text: string): string {
  return reasonOf(answer, answer.status ? text : `${text}（通信エラー）`);
}
