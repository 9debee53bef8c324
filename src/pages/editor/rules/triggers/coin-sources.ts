import { COIN_SOURCES, type CoinSource } from '../../../../rules/matching/trigger-match.ts';
import type { TriggerSettings } from '../../../../rules/records.ts';

/** Whose money a rule counts, in the words of the platform. */
export const COIN_LABELS: Readonly<Record<CoinSource, string>> = {
  tiktok: 'TikTokコイン',
  bits: 'ビッツ',
  superchat: 'スーパーチャット',
};
export const COIN_UNITS: Readonly<Record<CoinSource, string>> = { tiktok: 'コイン', bits: 'ビッツ', superchat: '円' };

/** Rules from before there were other sources count TikTok's coins. */
export function coinSourceOf({ coinSource }: TriggerSettings): CoinSource {
  return COIN_SOURCES.find((source) => source === coinSource) ?? 'tiktok';
}
