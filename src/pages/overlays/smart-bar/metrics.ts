import { normalizeSetSettings, SMARTBAR_SHOW_KEY } from '../../../rules/overlay/overlay-settings.ts';
import { withCommas } from '../../../rules/text.ts';
import { clamp, numberOr } from '../../../rules/values.ts';
import { ICONS } from '../shared/icons.ts';
import type { SmartBarData } from '../shared/page-faces.ts';
import { uptimeText } from './uptime.ts';

type Metrics = NonNullable<SmartBarData['metrics']>;
export type Settings = NonNullable<SmartBarData['settings']>;
export type MetricId = NonNullable<Settings['smartbarItems']>[number];

/** For hosts that leave settings out. Our own server sends all of them. */
export const DEFAULTS = normalizeSetSettings({});

interface Metric {
  /** Markup. */
  icon: string;
  /** Shown until there is a value. */
  placeholder: string;
  /** Nothing when the game has not sent the number. */
  value(metrics: Metrics, settings: Settings): string | undefined;
  /** Shows the value as a bar that is full to so many percent. */
  progressBar?(metrics: Metrics): number;
}

export const METRIC_CATALOG: Readonly<Record<MetricId, Metric>> = {
  uptime: { icon: '<div class="rec-dot"></div>', placeholder: '00:00:00', value: uptimeText },
  follows: {
    icon: icon('follows', ICONS.userPlus),
    placeholder: '0',
    value: (metrics) => withCommas(metrics['tiktok.follows']),
  },
  coins: { icon: icon('coins', ICONS.coin), placeholder: '0', value: (metrics) => withCommas(metrics['tiktok.coins']) },
  likes: {
    icon: icon('likes', ICONS.heart),
    placeholder: '0',
    value: (metrics) => withCommas(metrics['tiktok.likes']),
  },
  size: { icon: icon('size', ICONS.cube), placeholder: '—', value: frameSize },
  win: { icon: icon('win', '🏆'), placeholder: '0 / 5', value: wins },
  climbProgress: {
    icon: icon(
      'climb',
      '<svg viewBox="0 0 24 24" fill="currentColor" aria-hidden="true"><rect x="1" y="15" width="6" height="5" rx="1"/><rect x="9" y="10" width="6" height="10" rx="1"/><rect x="17" y="5" width="6" height="15" rx="1"/></svg>',
    ),
    placeholder: '—',
    value({ progress }) {
      const percent = numberOr(progress, undefined);
      return percent === undefined ? undefined : `${Math.round(percent)}%`;
    },
    progressBar: ({ progress }) => clamp(numberOr(progress, 0), 0, 100),
  },
};

const METRIC_ORDER = ['uptime', 'follows', 'coins', 'likes', 'size', 'win', 'climbProgress'] as const;

/** Which numbers are shown, from left to right. */
export function resolveSmartbarItems(settings: Settings): MetricId[] {
  if (Array.isArray(settings.smartbarItems)) {
    return [...new Set(settings.smartbarItems)].filter((id) => METRIC_ORDER.includes(id));
  }
  return METRIC_ORDER.filter((id) => id === 'climbProgress' || settings[SMARTBAR_SHOW_KEY[id]] !== false);
}

function icon(name: string, drawing: string): string {
  return `<div class="ico ico-${name}">${drawing}</div>`;
}

/** The game's frame stands on a square. */
function frameSize({ frameW, frameH }: Metrics): string | undefined {
  const width = numberOr(frameW, 0);
  const height = numberOr(frameH, 0);
  return width > 0 && height > 0 ? `${width}x${width}x${height}` : undefined;
}

function wins(metrics: Metrics, settings: Settings): string {
  const count = withCommas(metrics.winCurrent);
  if (settings.winShowGoal === false) return count;
  const added = numberOr(metrics.previewGoalAdd, 0);
  const goal = metrics.goalCurrent ?? numberOr(settings.winGoal ?? DEFAULTS.winGoal, 0) + added;
  return `${count} / ${withCommas(goal)}`;
}
