import type { Person } from '../../../../rules/editor/viewer-records.ts';

export function nameOf({ nickname, uniqueId }: Person): string {
  return nickname || uniqueId || '';
}
