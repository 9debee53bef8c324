import { shiftDay } from '../../../../rules/days.ts';
import type { ViewerSite } from '../../../../rules/editor/viewer-records.ts';
import { PLATFORM_LABEL } from '../../../../rules/platforms.ts';
import { SITES } from '../../account/index.ts';
import { Chip, DateField, Segments } from '../../ui/index.ts';
import { from, type Period, period, site, to, today } from './conditions.ts';
import { siteCount } from './formats.ts';
import { type InnerTab, readPeriod } from './inner-tabs.ts';
import { isNarrow } from './narrow.ts';
import { ranking, readRanking } from './ranking/ranking.ts';

const PERIODS: readonly { value: Period; label: string; short: string }[] = [
  { value: 'today', label: '今日', short: '今日' },
  { value: '7d', label: '7日間', short: '7日' },
  { value: 'month', label: '今月', short: '今月' },
  { value: 'all', label: '全期間', short: '全部' },
  { value: 'custom', label: '日付を指定', short: '日付' },
];

const SITE_FILTERS: readonly (ViewerSite | '')[] = ['', 'tiktok', 'youtube', 'twitch', 'kick', 'unknown'];

/** The first choice of own days shows a month of them. */
const DAYS_AT_FIRST = 30;

/** Which days, and whose viewers. What a part doesn't need keeps its place unseen, so that nothing moves between parts. */
export function PeriodBar({ tab }: { tab: InnerTab }) {
  const hasPeriod = tab !== 'review' && tab !== 'clips';
  return (
    <div class="vw-bar">
      <div class="vw-period" data-hidden={!hasPeriod}>
        <Segments
          label="期間"
          value={period.value}
          options={PERIODS.map(({ value, label, short }) => ({ value, label: isNarrow.value ? short : label }))}
          onChange={choosePeriod}
        />
        {period.value === 'custom' && (
          <div class="vw-dates">
            <DateField
              label="この日から"
              value={from.value}
              max={today.value}
              onChange={(day) => chooseDay(from, day)}
            />
            〜
            <DateField label="この日まで" value={to.value} max={today.value} onChange={(day) => chooseDay(to, day)} />
          </div>
        )}
      </div>
      <SiteFilters isHidden={tab !== 'people'} />
    </div>
  );
}

function choosePeriod(value: Period) {
  period.value = value;
  if (value === 'custom' && !from.value && today.value) {
    to.value = today.value;
    from.value = shiftDay(today.value, 1 - DAYS_AT_FIRST);
  }
  readPeriod();
}

function chooseDay(end: typeof from, day: string) {
  end.value = day;
  readPeriod();
}

function SiteFilters({ isHidden }: { isHidden: boolean }) {
  const sites = ranking.shown.value?.sites;
  const countOf = (name: ViewerSite | '') =>
    name ? (sites?.[name]?.viewers ?? 0) : Object.values(sites ?? {}).reduce((sum, { viewers }) => sum + viewers, 0);
  return (
    <div class="vw-sites" data-hidden={isHidden}>
      {SITE_FILTERS.filter((name) => name !== 'unknown' || countOf(name) > 0 || site.value === name).map((name) => {
        const label = name === '' ? 'すべて' : name === 'unknown' ? '不明' : PLATFORM_LABEL(name);
        const logo = name && name !== 'unknown' ? SITES[name].logo : undefined;
        return (
          <Chip
            key={name}
            chosen={site.value === name}
            icon={logo}
            label={label}
            count={sites && siteCount(countOf(name), isNarrow.value)}
            onPress={() => {
              site.value = name;
              void readRanking();
            }}
          >
            {logo && isNarrow.value ? null : label}
          </Chip>
        );
      })}
    </div>
  );
}
