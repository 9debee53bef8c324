/** What the streamer's pictures, sounds and videos take at the member site, and how much they may. */
export interface StorageUse {
  ok?: boolean;
  quotaBytes?: number;
  usedBytes?: number;
  byKind?: Partial<Record<'image' | 'audio' | 'video', number>>;
}

const GB = 1024 ** 3;
const MB = 1024 ** 2;

export function sizeText(bytes: number): string {
  const short = (value: number) => String(Math.round(value * 10) / 10);
  if (bytes >= GB) return `${short(bytes / GB)}GB`;
  if (bytes >= MB) return `${short(bytes / MB)}MB`;
  return bytes > 0 ? `${Math.max(1, Math.round(bytes / 1024))}KB` : '0MB';
}

/** Null where nothing true can be said. */
export function storageMeter({ ok, quotaBytes = 0, usedBytes = 0 }: StorageUse) {
  if (!ok || !(quotaBytes > 0)) return null;
  const percent = Math.min(100, Math.round((usedBytes / quotaBytes) * 100));
  const level = percent >= 95 ? 'full' : percent >= 80 ? 'warn' : 'fine';
  // Less than 2 % of the bar couldn't be seen.
  return { percent, shown: usedBytes > 0 ? Math.max(2, percent) : 0, level } as const;
}
