import type { Failure } from '../../../saving/request.ts';
import { addNotice } from '../../../ui/index.ts';

/** So long a notice about effects stands: several may, one above the other. */
const SHOWN_MS = 2800;

export function say(text: string): void {
  addNotice(text, SHOWN_MS);
}

const NOT_SAVED = '保存できませんでした。通信を確認して、もう一度お試しください。';
const REASONS: Readonly<Record<number, string>> = {
  401: 'ログイン情報が古くなっています。ログインし直してください。',
  413: 'ファイルが大きすぎるか、素材の容量がいっぱいです。',
};

/** What the streamer reads of a failure: why, if that is known, else `text`, which says what didn't happen. */
export function failText({ status, message }: Pick<Failure, 'status' | 'message'>, text = NOT_SAVED): string {
  return message || REASONS[status] || text;
}
