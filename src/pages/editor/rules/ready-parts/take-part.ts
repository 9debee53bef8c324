import type { Step } from '../../../../rules/records.ts';
import { boot } from '../../boot.ts';
import { RBX } from '../../devices/roblox/index.ts';
import { pcToast } from '../../ui/index.ts';
import { keepImage } from '../media/index.ts';

/** Why a part with these steps can't be taken. Null when it can. */
export function refusalOf(steps: readonly Step[]): string | null {
  const isForRoblox = ({ type, target }: Step) => type === 'roblox' || target === 'roblox';
  if (!RBX.value.allowed && steps.some(isForRoblox)) return 'この部品のRobloxは今は使えません';
  if (!boot.STUDIO_GAME_SEND && steps.some(({ type }) => type === 'game')) return 'この部品のゲームは今は使えません';
  return null;
}

/** A picture that lies on the member site, by whatever address it was shared. */
const ON_SITE = /^(?:https?:\/\/[^/]+)?(\/oi\/[0-9a-f]{64}\.[a-z]+)$/;

/** Gives an address that the rule can keep. Null when it can't be had, which the streamer has been told by then. */
export async function keepPartImage(image: string): Promise<string | null> {
  const answer = await keepImage({ key: image, url: ON_SITE.exec(image)?.[1] ?? '' });
  if (answer.ok) return answer.data;
  pcToast(
    answer.status
      ? '画像を取り込めませんでした。画像は付きません（もう一度選び直してください）'
      : '画像を取り込めませんでした（通信エラー）。画像は付きません',
  );
  return null;
}
