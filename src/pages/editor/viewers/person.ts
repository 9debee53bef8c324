import type { Person } from '../../../rules/viewer-records.ts';

export function nameOf({ nickname, uniqueId }: Person): string {
  return nickname || uniqueId || '';
}
