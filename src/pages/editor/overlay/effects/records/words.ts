import { pageText } from '../../../ui/index.ts';
import type { StoredItem } from './effect.ts';

/** How effects and what is in them are called. */

const LABELS: Readonly<Record<string, string>> = { video: '動画', image: '画像', sound: '音' };

/** What is there to see and to hear. */
export function whatParts(items: readonly StoredItem[]): string[] {
  const countOf = (kind: string) => items.filter((item) => item.kind === kind && mediumOf(item)).length;
  const media = Object.entries(LABELS).map(([kind, label]) => [label, countOf(kind)] as const);
  const parts = [
    ...(items.some(({ kind }) => kind === 'captcha') ? ['Captcha'] : []),
    ...media.filter(([, count]) => count > 0).map(([label, count]) => `${label}${count}`),
  ];
  return parts.length > 0 ? parts : ['出すものがまだありません'];
}

/** The address of what it shows or plays, of several the first. */
export function mediumOf({ url, urls }: Pick<StoredItem, 'url' | 'urls'>): string | undefined {
  return urls?.[0] || url || undefined;
}

/** `label` holds words, `name` what the file is called. */
export function itemName(item: StoredItem, place: number): { label: string; name?: string } {
  const { kind, card, seconds } = item;
  const count = place + 1;
  if (kind === 'captcha')
    return { label: `${count}. ${pageText(card === 'captcha-icon' ? 'アイコンCaptcha' : '普通のCaptcha')}` };
  if (kind === 'wait') return { label: `${count}. 待機 ${seconds || 1}秒` };
  const url = mediumOf(item);
  const label = `${count}. ${pageText(LABELS[kind] ?? kind)}`;
  return url ? { label, name: fileName(url, item.names?.[0] || item.name) } : { label };
}

/** Stored files are called by a long number. */
export function fileName(url: string, name?: string): string {
  return name || `${url.split('/').at(-1)?.slice(0, 12)}…`;
}
