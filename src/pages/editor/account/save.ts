import { type Answer, ask, failureText } from '../saving/request.ts';
import { pcToast } from '../ui/index.ts';
import {
  closePlayer,
  closeSites,
  namesToSave,
  openSetups,
  playerDraft,
  type SitesDraft,
  sitesDraft,
  type,
  youtubeToSave,
} from './drafts.ts';
import { loadProfile, profile, type YoutubeSettings, youtubeSettings } from './profile.ts';

/**
 * What the account panel's boxes do with what was typed. A box whose save fails stays open with all that is in it. Then
 * too the names are read anew: perhaps they are saved on this machine, and a live can begin.
 */

const NOT_READ = '読み込み中です。少し待ってからもう一度押してください';

interface Saved {
  ok: boolean;
  message?: string;
  /** What came of the search for the Kick channel. */
  kick?: { ok: boolean; slug?: string; message?: string };
}

export async function saveSites(): Promise<void> {
  const typed = sitesDraft.value;
  const setups = openSetups.value;
  const names = namesToSave(typed, setups, profile.value.value ?? {});
  const answer = await ask<Saved>('POST', '/api/web/profile', { body: names });
  if (!isSaved(answer, 'プロフィールを保存できませんでした')) return loadProfile();

  const { kick } = answer.data;
  const found = kick && { kickChannel: kick.slug ?? names.kickChannel ?? '', kickReady: kick.ok };
  const { kickChannel, ...others } = names;
  profile.set({ ...profile.value.value, ...others, ...found });

  const isKickMissing = Boolean(kickChannel) && !kick?.ok;
  if (isKickMissing) pcToast(kick?.message || 'Kick のチャンネルを見つけられませんでした（名前を確かめてください）');
  const isYoutubeSaved = !setups.includes('youtube') || (await saveYoutube(typed));
  // What was typed meanwhile isn't saved yet.
  if (isYoutubeSaved && !isKickMissing && sitesDraft.value === typed) closeSites();
  // A secret doesn't stay on the screen.
  else if (isYoutubeSaved) type({ youtubeKey: '' });
  await loadProfile();
}

async function saveYoutube(typed: SitesDraft): Promise<boolean> {
  const stored = youtubeSettings.value.value;
  const body = youtubeToSave(typed, stored);
  if (!body) {
    pcToast(NOT_READ);
    return false;
  }
  const answer = await ask<Saved & Partial<YoutubeSettings>>('POST', '/api/live/youtube/config', { body });
  if (!isSaved(answer, 'YouTube の設定を保存できませんでした')) return false;
  const { channelId = '', reader = stored?.reader, hasKey = false } = answer.data;
  if (stored) youtubeSettings.set({ ...stored, channelId, reader: reader ?? '', hasKey });
  return true;
}

export async function savePlayer(): Promise<void> {
  const stored = profile.value.value?.minecraftUsername;
  if (stored === undefined) {
    pcToast(NOT_READ);
    return;
  }
  const typed = playerDraft.value;
  // Letter case counts.
  const minecraftUsername = (typed ?? stored).trim();
  const answer = await ask<Saved>('POST', '/api/web/profile', { body: { minecraftUsername } });
  if (!isSaved(answer, 'Minecraft の名前を保存できませんでした')) return loadProfile();
  profile.set({ ...profile.value.value, minecraftUsername });
  if (playerDraft.value === typed) closePlayer();
  await loadProfile();
}

/** Tells the streamer when it isn't. */
function isSaved(answer: Answer<Saved>, text: string): answer is Extract<Answer<Saved>, { ok: true }> {
  if (answer.ok && answer.data.ok) return true;
  pcToast(answer.ok ? answer.data.message || text : failureText(answer, text));
  return false;
}
