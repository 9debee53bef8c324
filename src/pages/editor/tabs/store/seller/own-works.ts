/** The works that a creator has handed in: how they are listed, and what can be done with each. */

import type { SellerWork, WorkStatus } from '../../../../../rules/editor/store-records.ts';
import { withCommas } from '../../../../../rules/text.ts';
import { yen } from '../works.ts';

interface WorkRow {
  work: SellerWork;
  /** Newer versions that are to take its place. */
  fixes: readonly SellerWork[];
}

export function rowsOf(works: readonly SellerWork[]): WorkRow[] {
  const replaced = ({ replaces }: SellerWork) => works.find(({ id }) => id === replaces);
  const isFix = (work: SellerWork) => {
    const former = replaced(work);
    // One of a version that itself stands below another would be seen nowhere.
    return former !== undefined && !replaced(former);
  };
  return works
    .filter((work) => !isFix(work))
    .map((work) => ({ work, fixes: works.filter((one) => one.replaces === work.id && isFix(one)) }));
}

export type WorkAction = 'price' | 'off' | 'on' | 'remove' | 'replaces' | 'redo';

const ACTIONS: Readonly<Record<WorkStatus, readonly WorkAction[]>> = {
  uploading: [],
  ng: ['redo', 'remove'],
  waiting: ['remove'],
  ok: ['price', 'off', 'replaces'],
  back: ['redo', 'remove'],
  off: ['on', 'price', 'replaces'],
  stopped: [],
};

export function isBeingFixed({ fixes }: WorkRow): boolean {
  return fixes.some(({ status }) => status === 'uploading' || status === 'waiting');
}

/** One version is reviewed at a time. */
export function actionsFor({ status }: SellerWork, hasFix: boolean): readonly WorkAction[] {
  return (ACTIONS[status] ?? []).filter((action) => !(hasFix && action === 'replaces'));
}

/** Null before anybody could have it. */
export function countsText({ status, price, owners = 0, sales = 0 }: SellerWork): string | null {
  if (status !== 'ok' && status !== 'off') return null;
  return price > 0 ? `売れた ${withCommas(owners)}・${yen(sales)}` : `使っている人 ${withCommas(owners)}`;
}

/** As the member site counts it: in binary fractions, 165 yen give 115 and not 116. */
export function shareOf(price: number): { mine: number; us: number } {
  const mine = Math.round((Number.isFinite(price) ? price : 0) * 0.7);
  return { mine, us: (Number.isFinite(price) ? price : 0) - mine };
}
