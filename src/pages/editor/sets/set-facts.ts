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

const time = new Intl.DateTimeFormat('ja-JP', {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
});

/** Where the streamer is. */
export function changeTime(updatedAt: string): string {
  const date = new Date(updatedAt);
  return Number.isNaN(date.getTime()) ? updatedAt : time.format(date);
}
