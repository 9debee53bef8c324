import { type Answer, ask } from '../../saving/request.ts';

/** What the site did: those who came by themselves are skipped. */
interface Marked {
  changed?: number;
  skipped?: number;
}

/** Says that viewers were there on a day, or takes it back. */
export function setManual(viewerIds: readonly string[], day: string, on: boolean): Promise<Answer<Marked>> {
  return ask<Marked>('POST', '/api/web/viewers/manual-days', { body: { viewerIds, day, on } });
}

export const NOT_SAVED = '保存できませんでした。通信を確認してください。';
