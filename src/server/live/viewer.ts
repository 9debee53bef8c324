import type { FlatEvent } from '../../rules/live/flat-event.ts';
import { textOf } from '../../rules/text.ts';
import { numberOr } from '../../rules/values.ts';

/** The name to show; empty when the platform gives none. */
export function viewerName(event: FlatEvent): string {
  return event.nickname || event.uniqueId || '';
}

/** Tells viewers apart. Handles change, so the platform's own id comes first. Empty: nobody can tell who it is. */
export function viewerKey(event: FlatEvent): string {
  return textOf(event.userId ?? '') || event.uniqueId || '';
}

/** By whom likes are counted. YouTube names nobody: all its likes are one viewer's, whose key no handle can have. */
export function likerKey(event: FlatEvent): string {
  return viewerKey(event) || '\0anonymous';
}

export type ViewerPayload = ReturnType<typeof viewerPayload>;

/** The viewer as the member site knows one. It keeps no record of a viewer without id. */
export function viewerPayload(event: FlatEvent) {
  const { followStatus, followerCount } = event.followInfo ?? {};
  return {
    viewerId: textOf(event.userId ?? ''),
    platform: event.platform || '',
    uniqueId: event.uniqueId || '',
    nickname: event.nickname || '',
    profilePictureUrl: event.profilePictureUrl || '',
    isFollower: flagOf(followStatus == null ? null : numberOr(followStatus, 0) > 0),
    isSubscriber: flagOf(event.isSubscriber),
    isModerator: flagOf(event.isModerator),
    isNewGifter: flagOf(event.isNewGifter),
    gifterLevel: numberOr(event.gifterLevel, null),
    teamLevel: numberOr(event.teamMemberLevel, null),
    topGifterRank: numberOr(event.topGifterRank, null),
    followerCount: numberOr(followerCount, null),
  };
}

/** Null: not known. */
function flagOf(value: unknown): 0 | 1 | null {
  if (value == null) return null;
  return value ? 1 : 0;
}
