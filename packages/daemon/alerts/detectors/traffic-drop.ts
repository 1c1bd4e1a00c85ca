import { getPropertyDays, type PropertyDay } from '#engine/storage/warehouse/property-days.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { plainDate } from '#shared/plain-date.ts';
import { plainDateRange } from '#shared/plain-date-range.ts';
import { formatInt, plural } from '#shared/plain-number.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { siteHolidays } from '../../holidays/site-holidays.ts';
import { searchPropertyOf } from '../../sites/search-property.ts';
import { cannotRun, type Detector, type Judgement, keysOf } from './judgement.ts';

/** One day alone says little: people search for a plumber when something leaks. */
const DAYS = 3;
const WEEKS = 8;
const LEAST_WEEKS = 6;
/** What a drop has to leave of the usual figure. A drop that has its alert ends a little above that. */
const WELL_BELOW = 0.6;
const BACK_TO_USUAL = 0.75;
const LITTLE_LEFT = 0.3;
/** Search Console runs two to three days behind. */
const MOST_DAYS_BEHIND = 7;

/** By how many times their root figures have to fall to be more than chance. Impressions come in bursts. */
const MORE_THAN_CHANCE = { clicks: 3, impressions: 10 };

const METRICS = ['clicks', 'impressions'] as const;
type Metric = (typeof METRICS)[number];

interface Drop {
  metric: Metric;
  latest: number;
  usual: number;
}

export const trafficDrop: Detector = {
  name: 'traffic_drop',
  judge({ stores: { gsc, workspace } }, site, open): Judgement {
    const property = searchPropertyOf(gsc, site);
    if (!property) return cannotRun('The site has no Search Console property.');
    const last = property.dataThrough;
    if (last === null) return cannotRun('No Search Console days have been collected yet.', open);
    if (last < addDays(isoUtcNow().slice(0, 10), -MOST_DAYS_BEHIND)) {
      return cannotRun(`No Search Console days have come in since ${plainDate(last)}.`, open, last);
    }
    const first = addDays(last, 1 - DAYS);
    const days = new Map(
      getPropertyDays(gsc, property, addDays(first, -7 * WEEKS), last).map((day) => [day.date, day]),
    );
    const drops = METRICS.map((metric) => dropOf(metric, days, last, open.length > 0));
    if (drops.includes(null)) {
      return cannotRun('It takes six earlier weeks of Search Console days to compare with.', open, last);
    }
    const found = drops.filter((drop) => typeof drop === 'object' && drop !== null);
    if (found.length === 0) return { evaluatedAt: last, conditions: [] };

    // Google's days begin in the afternoon or evening of an Australian day, so the next one counts as well.
    const [holiday] = siteHolidays(workspace, site.site_uid, first, addDays(last, 1)).holidays;
    if (holiday) {
      const text = `Fewer searches than usual, as ${holiday.name} (${plainDate(holiday.date)}) may explain.`;
      const quiet = [{ code: 'public_holiday' as const, subject: holiday.date, text }];
      return { evaluatedAt: last, conditions: [], undecided: keysOf(open), quiet };
    }
    return {
      evaluatedAt: last,
      conditions: [
        {
          kind: 'traffic_drop',
          severity: found.some(({ latest, usual }) => latest <= LITTLE_LEFT * usual) ? 'high' : 'medium',
          summary: `${plainDateRange(first, last)}: ${found.map(inWords).join(', and ')}.`,
          evidence: { startDate: first, endDate: last, drops: found },
        },
      ],
    };
  },
};

/** Null when there is too little to compare with, and false when the figure is about what it usually is. */
function dropOf(
  metric: Metric,
  days: ReadonlyMap<string, PropertyDay>,
  last: string,
  hasAlert: boolean,
): Drop | false | null {
  const total = (end: string) => {
    const figures = datesBetween(addDays(end, 1 - DAYS), end).map((date) => days.get(date)?.[metric]);
    return figures.includes(undefined) ? null : figures.reduce<number>((sum, figure) => sum + figure!, 0);
  };
  const latest = total(last);
  const earlier = Array.from({ length: WEEKS }, (_, week) => total(addDays(last, -7 * (week + 1))))
    .filter((figure) => figure !== null)
    .sort((a, b) => a - b);
  if (latest === null || earlier.length < LEAST_WEEKS) return null;
  const usual =
    (earlier[Math.floor((earlier.length - 1) / 2)]! + earlier[Math.floor(earlier.length / 2)]!) / 2;
  const drop = { metric, latest, usual: Math.round(usual) };
  if (hasAlert) return latest < BACK_TO_USUAL * usual && drop;
  // Small figures halve by chance, and some weeks are always low.
  const isMoreThanChance =
    usual - latest >= MORE_THAN_CHANCE[metric] * Math.sqrt(usual) && latest < earlier[0]!;
  return latest <= WELL_BELOW * usual && isMoreThanChance && drop;
}

function inWords({ metric, latest, usual }: Drop): string {
  const percent = Math.round((1 - latest / usual) * 100);
  const found = plural(latest, metric === 'clicks' ? 'click' : 'impression');
  return `${found} where the same weekdays usually bring ${formatInt(usual)} (down ${percent}%)`;
}
