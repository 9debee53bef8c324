import { attBase } from './limits.ts';

const IMG_LONG = 2400;
const IMG_Q = 0.85;
const IMG_SKIP = 1.5 * 1024 * 1024;

/** The photo as a smaller file, or as it is where there is none to be had. */
export async function attShrinkImage(file: File): Promise<File> {
  if (file.size <= IMG_SKIP && /^image\/(png|jpe?g|webp)$/i.test(file.type)) return file;
  try {
    const picture = await createImageBitmap(file);
    const scale = Math.min(1, IMG_LONG / Math.max(picture.width, picture.height, 1));
    const side = (length: number) => Math.max(1, Math.round(length * scale));
    const canvas = new OffscreenCanvas(side(picture.width), side(picture.height));
    const pen = canvas.getContext('2d');
    if (!pen) return file;
    // What can be seen through would become black.
    pen.fillStyle = '#fff';
    pen.fillRect(0, 0, canvas.width, canvas.height);
    pen.drawImage(picture, 0, 0, canvas.width, canvas.height);
    picture.close();
    const small = await canvas.convertToBlob({ type: 'image/jpeg', quality: IMG_Q });
    return small.size < file.size ? new File([small], `${attBase(file.name)}.jpg`, { type: 'image/jpeg' }) : file;
  } catch {
    // A kind that this browser can't read.
    return file;
  }
}
