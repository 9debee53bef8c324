import type { WebSet } from '../../../rules/editor-records.ts';

/** The lines of a set's card. */

/** The lists know a game by different names. */
export function gameLine({ gameName, categoryName }: WebSet): string {
  if ((gameName || categoryName) === 'Quakefold') return 'Quakefold';
  return gameName || (categoryName ? `ゲーム：${categoryName}` : '');
}

export function templateLine({ templateName, categoryName }: WebSet): string {
  return templateName || (categoryName ? '' : 'カスタム');
}
