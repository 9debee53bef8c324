import type { Answer } from '../../editor/saving/request.ts';

/** In a rule it travels as text, a third longer. A larger one would break the line to the server. */
const MOST_BYTES = 70_000_000;

/** Gives an address that holds the whole file. */
export async function readFile(file: File, what: '画像' | '音源'): Promise<Answer<string>> {
  const failed = (message: string) => ({ ok: false, status: 0, data: {}, message }) as const;
  if (file.size > MOST_BYTES) return failed(`${what}が大きすぎます（70MBまで）`);
  return new Promise((resolve) => {
    const reader = new FileReader();
    reader.onload = () => resolve({ ok: true, status: 200, data: reader.result as string, message: '' });
    reader.onerror = () => resolve(failed(`${what}を読み込めませんでした`));
    reader.readAsDataURL(file);
  });
}
