import { followPlayer } from '../../editor/account/player-check.tsx';
import { applyAccountAvatar } from '../../editor/account/profile.ts';
import { onServerEvent } from '../../editor/frame/server-events.ts';
import { ask, reasonOf } from '../../editor/saving/request.ts';
import { createStore } from '../../editor/saving/store.ts';

/** Under which names the streamer is live and plays. */
export interface Ids {
  tiktokId: string;
  minecraftUsername: string;
}

interface Profile extends Ids {
  avatarUrl: string;
  /** Of the member who is signed in. */
  email?: string;
}

async function readProfile() {
  const answer = await ask<Profile>('GET', '/api/streamer/profile');
  if (answer.ok) answer.data.tiktokId = answer.data.tiktokId.replace(/^@/, '');
  return answer;
}

export const profile = createStore<Profile>(async () => {
  const answer = await readProfile();
  if (answer.ok) applyAccountAvatar(answer.data.avatarUrl);
  return answer;
});

export function followAccount(): void {
  // The names may have been changed elsewhere.
  onServerEvent('streamerUpdate', () => profile.read());
  onServerEvent('avatarUpdate', ({ avatarUrl }) => avatarUrl && applyAccountAvatar(avatarUrl));
  followPlayer();
}

/**
 * Answers why they aren't saved; empty when they are. The server always takes both, so the one that wasn't typed is first
 * read: what a field shows may be old, or nothing.
 */
export async function saveIds(typed: Partial<Ids>): Promise<string> {
  const stored = await readProfile();
  if (!stored.ok) return 'いまのIDを読み込めないため、保存していません。もう一度お試しください';
  const { tiktokId, minecraftUsername } = { ...stored.data, ...typed };
  const body = { tiktokId, minecraftUsername: minecraftUsername.trim() };
  const answer = await ask('POST', '/api/streamer/profile', { body });
  if (!answer.ok) return reasonOf(answer, '保存できませんでした');
  await profile.read();
  return '';
}
