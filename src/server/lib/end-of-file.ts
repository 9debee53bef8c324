import { open } from 'node:fs/promises';

/** The last bytes of a text file, without reading more of it than that. Null when it can't be read. */
export async function endOfFile(path: string, bytes: number): Promise<{ text: string; isWhole: boolean } | null> {
  const file = await open(path).catch(() => null);
  try {
    if (!file) return null;
    const { size } = await file.stat();
    const buffer = Buffer.alloc(Math.min(size, bytes));
    const { bytesRead } = await file.read(buffer, 0, buffer.length, size - buffer.length);
    return { text: buffer.toString('utf8', 0, bytesRead), isWhole: size <= bytes };
  } catch {
    return null;
  } finally {
    await file?.close();
  }
}
