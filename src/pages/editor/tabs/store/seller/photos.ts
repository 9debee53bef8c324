/** Photos of a work: their shape, and how they become small enough for the member site. */

export interface Photo {
  /** What will be sent. */
  file: File;
  preview: string;
  /** As it was chosen, before it was made smaller. */
  width: number;
  height: number;
}

type Size = Pick<Photo, 'width' | 'height'>;

export const MOST_PHOTOS = 5;
export const PHOTO_TYPES = ['image/png', 'image/jpeg', 'image/webp'];

const QUALITIES = [0.92, 0.85, 0.75, 0.65, 0.5];
const FALLBACK_WIDTH = 1920;

/** What is wrong with a photo beside the first one. Null when it can be taken. */
export function shapeFault({ width, height }: Size, first: Size | undefined): string | null {
  if (Math.abs(9 * width - 16 * height) > 0.02 * 9 * width) return '写真は 16:9 の横長にしてください';
  if (first && (first.width !== width || first.height !== height)) {
    return `写真は1枚目と同じ大きさ（${first.width}×${first.height}）にしてください`;
  }
  return null;
}

/** Null when it can't be made small enough. */
export async function shrinkPhoto(image: ImageBitmap, file: File, limit: number | undefined): Promise<File | null> {
  if (!limit || file.size <= limit) return file;
  const { width, height } = image;
  const sizes = [{ width, height }];
  if (width > FALLBACK_WIDTH)
    sizes.push({ width: FALLBACK_WIDTH, height: Math.round((height * FALLBACK_WIDTH) / width) });
  for (const size of sizes) {
    const canvas = new OffscreenCanvas(size.width, size.height);
    const pen = canvas.getContext('2d');
    if (!pen) return null;
    // What is transparent becomes black.
    pen.fillRect(0, 0, size.width, size.height);
    pen.drawImage(image, 0, 0, size.width, size.height);
    for (const quality of QUALITIES) {
      const small = await canvas.convertToBlob({ type: 'image/jpeg', quality }).catch(() => null);
      if (small && small.size <= limit) return new File([small], jpegName(file.name), { type: 'image/jpeg' });
    }
  }
  return null;
}

function jpegName(name: string): string {
  return `${name.replace(/\.[^.]*$/, '') || 'photo'}.jpg`;
}
