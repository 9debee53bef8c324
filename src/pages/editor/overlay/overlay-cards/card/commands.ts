import { signal } from '@preact/signals';
import { tell } from '../../../saving/request.ts';
import { appConfirm, pcToast } from '../../../ui/index.ts';
import type { OverlayCard } from './card.ts';

/** What the overlay is told to do at once: in the preview and on stream alike. */
interface Command {
  name: 'play' | 'stop' | 'clear' | 'act';
  data?: { key: string };
}

export function sendCommand({ kind }: OverlayCard, command: Command) {
  return tell('POST', `/api/web/overlays/${encodeURIComponent(kind.id)}/command`, { body: command });
}

/** Empties what the overlay has gathered. */
export async function clearOverlay(card: OverlayCard): Promise<void> {
  const isSure = await appConfirm('集計をリセットします。取り消せません。よろしいですか？', {
    okLabel: 'リセットする',
    danger: true,
  });
  if (!isSure) return;
  const { ok } = await sendCommand(card, { name: 'clear' });
  if (ok) pcToast('リセットしました');
  else card.fail('リセットできませんでした');
}

/** Undo knows the way back only until the page is gone, and a list to draw from may be an evening's work. */
export async function resetOverlay(card: OverlayCard): Promise<void> {
  const hasLists = card.definition.peek()?.settings?.some(({ def }) => def instanceof Object);
  const question = '設定を初期値に戻します。自分で作った項目も消えます。よろしいですか？';
  if (hasLists && !(await appConfirm(question, { okLabel: '設定を初期化', danger: true }))) return;
  await card.reset();
}

/** One of the overlay's own buttons. */
export async function pressOverlayButton(card: OverlayCard, key: string): Promise<void> {
  const { ok } = await sendCommand(card, { name: 'act', data: { key } });
  if (!ok) card.fail('送れませんでした');
}

/** So long an overlay plays a video by itself, and it says nothing when it ends. */
const PLAY_MS = 600_000;

/** The videos that run, by card and setting, each with its end. */
const playing = signal<ReadonlyMap<string, ReturnType<typeof setTimeout>>>(new Map());

export function isPlaying(card: OverlayCard, key: string): boolean {
  return playing.value.has(`${card.kind.id}::${key}`);
}

/** Starts a video that runs until it is stopped, or stops it. `label`: of the video. */
export async function playOrStopVideo(card: OverlayCard, key: string, label: string): Promise<void> {
  const starts = !isPlaying(card, key);
  const { ok, status } = await sendCommand(card, { name: starts ? 'play' : 'stop', data: { key } });
  if (!ok) {
    const message = `送れませんでした（${status || '通信エラー'}）`;
    card.fail(message);
    pcToast(message);
    return;
  }
  setPlaying(`${card.kind.id}::${key}`, starts);
  pcToast(starts ? `${label} を流しています（もう一度押すと止まります）` : `${label} を止めました`);
}

function setPlaying(video: string, isOn: boolean) {
  const videos = new Map(playing.peek());
  clearTimeout(videos.get(video));
  videos.delete(video);
  if (isOn) videos.set(video, setTimeout(setPlaying, PLAY_MS, video, false));
  playing.value = videos;
}
