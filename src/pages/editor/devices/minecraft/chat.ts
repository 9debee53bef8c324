import type { ChatKind, ChatSettings } from '../../../../rules/devices/game-server.ts';
import { place } from '../../frame/place.ts';
import { ask, failureText } from '../../saving/request.ts';
import { createStore } from '../../saving/store.ts';
import { pcToast } from '../../ui/index.ts';

/** What the chat of every set's game repeats of the stream. */

const PATH = '/api/mc-chat';

export const chat = createStore<ChatSettings>(() => ask('GET', PATH));

/** What is ticked while the settings can't be read. */
const UNREAD: ChatSettings = {
  enabled: true,
  comment: true,
  gift: true,
  like: false,
  follow: false,
  share: false,
  member: false,
};

/** Null while nobody knows. At the member site nobody ever does. */
export function shownChat(): ChatSettings | null {
  return chat.value.value ?? (chat.state.value.is === 'failed' || !place.inProgram ? UNREAD : null);
}

/** Only what was pressed is sent: the rest of what is shown may not be what is stored. */
export async function changeChat(change: Partial<ChatSettings>): Promise<void> {
  const answer = await ask<ChatSettings>('POST', PATH, { body: change });
  if (answer.ok) return chat.set(answer.data);
  pcToast(failureText(answer, 'マイクラ内チャットの設定を保存できませんでした'));
  await chat.read();
}

/** The game's own colours. */
const YELLOW = '#FFFF55';
const WHITE = '#FFFFFF';
const RED = '#FF5555';
const GRAY = '#AAAAAA';
const GREEN = '#55FF55';
const AQUA = '#55FFFF';
const DARK = '#555555';

interface Sample {
  name: string;
  nameColour: string;
  /** Of the colon behind it. */
  colonColour: string;
  parts: readonly (readonly [text: string, colour: string])[];
}

const from = (name: string, ...parts: Sample['parts']): Sample => ({
  name,
  nameColour: YELLOW,
  colonColour: WHITE,
  parts,
});

/** A line of each kind as the game shows it, in the order of the preview. */
const SAMPLES: Readonly<Record<ChatKind, Sample>> = {
  comment: from('なな⭐', ['こんにちは!', WHITE]),
  gift: from('たろう', ['バラ×10', RED], [' (◆10)', GRAY]),
  like: from('はな', ['❤×50', RED]),
  follow: from('けん', ['フォローしました', GREEN]),
  share: from('みき', ['配信をシェアしました', AQUA]),
  member: { name: 'さくら', nameColour: DARK, colonColour: DARK, parts: [['視聴に来ました', DARK]] },
};
const KINDS = Object.keys(SAMPLES) as ChatKind[];

export function previewOf(settings: ChatSettings): Sample[] {
  return settings.enabled ? KINDS.filter((kind) => settings[kind]).map((kind) => SAMPLES[kind]) : [];
}
