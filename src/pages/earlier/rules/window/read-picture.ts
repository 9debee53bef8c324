import { addNotice } from '../../../editor/ui/index.ts';

/** In a rule it travels as text, a third longer. A larger one would break the line to the server. */
const MOST_BYTES = 70_000_000;

/** As an address that holds the whole picture. Null when it can't be had, which the streamer is told. */
export async function readPicture(file: File): Promise<string | null> {
  if (file.size > MOST_BYTES) {
    addNotice('画像が大きすぎます（70MBまで）', 5000);
    return null;
  }
  return new Promise((resolve) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => {
      addNotice('画像を読み込めませんでした', 5000);
      resolve(null);
    };
    reader.readAsDataURL(file);
  });
}
