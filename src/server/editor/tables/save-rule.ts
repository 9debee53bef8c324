import type { WebActionSave } from '../../../rules/editor/rules.ts';
import type { Action } from '../../../rules/records.ts';
import { deviceOfSteps, isDevice } from '../../../rules/steps.ts';
import { cutText, textOf } from '../../../rules/text.ts';
import { clamp, isRecord, numberOr } from '../../../rules/values.ts';
import type { Services } from '../../services.ts';
import type { ActionMedia } from '../media/action-media.ts';
import { type Fields, Refusal } from '../route.ts';

/**
 * Stores in the member site's place what the page has changed of a rule, and gives the rule. The database writes a rule
 * whole, so what the page doesn't send comes from the stored one. Null without a set for a new rule.
 */
export function saveRule(
  { config, db }: Pick<Services, 'config' | 'db'>,
  media: ActionMedia,
  setId: number | null,
  sent: SentRule,
): Action | null {
  const stored = sent.id ? db.getActionById(numberOr(sent.id, 0)) : null;
  // It was deleted elsewhere. A new one would lack all that the page doesn't send.
  if (sent.id && !stored) throw new Refusal(404, { error: 'not found', message: 'アクションが見つかりません' });
  const changed = {
    ...(stored ?? { setId }),
    ...textsOf(sent),
    ...timesOf(sent),
    ...workOf(sent),
    ...pictureOf(sent, media, config.MEMBER_SITE_URL),
    ...soundOf(sent, media),
  };
  return db.together(() => {
    const id = db.saveActionV2(null, changed);
    if (id === null) return null;
    if (sent.enabled !== undefined) db.setActionEnabled(id, Boolean(sent.enabled));
    return db.getActionById(id);
  });
}

type SentRule = Fields & { readonly [Field in keyof WebActionSave]?: unknown };

function textsOf({ name, description, triggerType, triggerData }: SentRule) {
  return {
    ...(name !== undefined && { name: cutText(textOf(name), 200) }),
    ...(description !== undefined && { description: cutText(textOf(description), 500) }),
    ...(triggerType !== undefined && { triggerType: cutText(textOf(triggerType), 20) }),
    ...(isRecord(triggerData) && { triggerData }),
  };
}

function timesOf({ repeatCount, delayMs, intervalMs }: SentRule) {
  const time = (value: unknown) => Math.max(0, numberOr(value, 0));
  return {
    ...(repeatCount !== undefined && { repeatCount: clamp(Math.round(numberOr(repeatCount, 1)), 1, 100) }),
    ...(delayMs !== undefined && { delayMs: time(delayMs) }),
    ...(intervalMs !== undefined && { intervalMs: time(intervalMs) }),
  };
}

function workOf({ device, steps, commands, showName, showFirework }: SentRule) {
  const named = textOf(device ?? '');
  return {
    ...(typeof showName === 'boolean' && { showName }),
    ...(typeof showFirework === 'boolean' && { showFirework }),
    ...(Array.isArray(steps) && { steps, device: deviceOfSteps(steps) }),
    ...(steps === undefined && Array.isArray(commands) && { steps: undefined, commands }),
    ...(isDevice(named) && { device: named }),
  };
}

function pictureOf({ clearImage, image }: SentRule, media: ActionMedia, memberSite: string) {
  if (clearImage === true) return { actionImage: null };
  if (image === undefined) return {};
  // As the pull stores what lies on the member site.
  const isOnSite = typeof image === 'string' && /^\/oi\/[\w.-]+$/.test(image);
  return { actionImage: isOnSite ? memberSite + image : media.persistActionImage(image) };
}

function soundOf({ clearSound, sound }: SentRule, media: ActionMedia) {
  if (clearSound === true) return { audio: null, audioFile: null };
  return isRecord(sound) ? { audio: { ...sound, file: media.persistAudioFile(sound.file) } } : {};
}
