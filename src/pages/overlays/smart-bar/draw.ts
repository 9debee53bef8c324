import type { MetricsSnapshot } from '../../../rules/overlay/overlay-payload.ts';
import { numberOr } from '../../../rules/values.ts';
import { element, type SmartBarData, type SmartbarCore } from '../shared/page-faces.ts';
import { applyDesign } from './look.ts';
import { METRIC_CATALOG, type MetricId, resolveSmartbarItems, type Settings } from './metrics.ts';
import { followUptime, untilNextSecond, uptimeText } from './uptime.ts';

let lastData: SmartBarData | null = null;
/** What the editor shows but has not saved. It goes before the settings of all data until the page is loaded anew. */
let liveSettings: Settings | null = null;
/** Which cells the bar holds. */
let builtItemsKey: string | null = null;

export const render: SmartbarCore['render'] = (data) => {
  if (data) lastData = data;
  const metrics = data?.metrics ?? {};
  const settings = liveSettings ?? data?.settings ?? {};

  const items = resolveSmartbarItems(settings);
  const key = items.join();
  if (key !== builtItemsKey) {
    buildBar(items);
    builtItemsKey = key;
  }

  followUptime(metrics['tiktok.uptimeSec']);
  for (const id of items) {
    const { value, placeholder, progressBar } = METRIC_CATALOG[id];
    write(id, value(metrics, settings) ?? placeholder);
    const fill = progressBar && document.getElementById(`pf-${id}`);
    if (fill) fill.style.width = `${progressBar(metrics)}%`;
  }
  document.getElementById('v-win')?.classList.toggle('neg', numberOr(metrics.winCurrent, 0) < 0);
  applyDesign(settings);
};

export function clearDisplay(): void {
  render({});
}

export function showLiveSettings(settings: Settings): void {
  liveSettings = settings;
  render(lastData ?? { settings });
}

export function showNumbers(metrics: MetricsSnapshot): void {
  render({ ...lastData, metrics });
}

/** Counts the live's seconds for as long as the page is open. */
export function tickUptime(): void {
  write('uptime', uptimeText());
  setTimeout(tickUptime, untilNextSecond());
}

function write(id: MetricId, text: string): void {
  const value = document.getElementById(`v-${id}`);
  if (value && value.textContent !== text) value.textContent = text;
}

function buildBar(items: readonly MetricId[]): void {
  const cells = items.map((id) => {
    const { icon, placeholder, progressBar } = METRIC_CATALOG[id];
    const value = progressBar
      ? `<div class="value value-bar"><div class="pbar"><div class="pbar-fill" id="pf-${id}"></div><div class="pbar-txt" id="v-${id}">${placeholder}</div></div></div>`
      : `<div class="value" id="v-${id}">${placeholder}</div>`;
    return `<div class="stat" id="stat-${id}">${icon}${value}</div>`;
  });
  const bar = element('bar');
  // The last two carry the decoration of a theme.
  if (bar) bar.innerHTML = `${cells.join('')}<div class="qvt-top"></div><div class="qvt-corner"></div>`;
}
