/*
 * Decides which overlays an account is offered: static ones always, other kinds by its boot flag,
 * and preview kinds only if also listed by id.
 */
import { OV_STATIC, ovById } from '../../../../../rules/overlay/catalogue/shelves.ts';
import { asList, isKeyOf } from '../../../../../rules/values.ts';
import { boot } from '../../../boot.ts';

/** The account has this overlay. */
export function ovAvail(id: string): boolean {
  if (isKeyOf(OV_STATIC, id)) return true;
  const kind = ovById(id);
  if (!boot.STUDIO_NEW_OVERLAYS || !kind) return false;
  return !kind.preview || asList(boot.STUDIO_OVERLAYS_PREVIEW).includes(id);
}
