import { addNotice } from '../../../editor/ui/index.ts';
import { readFile } from '../read-file.ts';

/** As an address that holds the whole picture. Null when it can't be had, which the streamer is told. */
export async function readPicture(file: File): Promise<string | null> {
  const answer = await readFile(file, '画像');
  if (answer.ok) return answer.data;
  addNotice(answer.message, 5000);
  return null;
}
