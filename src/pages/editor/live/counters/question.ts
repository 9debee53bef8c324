import { appConfirm } from '../../ui/index.ts';
import { whoseNumbers } from '../connection/index.ts';

/** `ofSet`: the numbers are a set's, and not the live's as a whole. */
export function isSureToReset(question: string, okLabel: string, ofSet = true): Promise<boolean> {
  const detail = ofSet ? whoseNumbers() : undefined;
  return appConfirm(question, { okLabel, danger: true, ...(detail && { detail }) });
}
