import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import {
  getClickedDays,
  getPagesDays,
  getPropertyDays,
  type PropertyDay,
  wereClicked,
} from '#engine/storage/warehouse/property-days.ts';
import { getSource } from '#engine/storage/warehouse/sources.ts';
import type { AlertRow } from '#engine/storage/workspace/alerts.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { plainDate } from '#shared/plain-date.ts';
import { plainDateRange } from '#shared/plain-date-range.ts';
import { formatInt, plural } from '#shared/plain-number.ts';
import { dayNumber } from '#shared/timeline/day-numbers.ts';
import { siteHolidays } from '../../holidays/site-holidays.ts';
import { isSearchStale } from '../../sites/is-search-stale.ts';
import { propertyOrigins } from '../../sites/own-pages.ts';
import { type SearchProperty, searchPropertyOf } from '../../sites/search-property.ts';
import { DAYS_OF_MOVING } from '../../sites/took-over.ts';
import { uncountedInWords } from '../../sites/uncounted-address.ts';
import { whoseSearches } from '../../sites/whose-figures.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { DAYS_COMPARED, type Drop, type Drops, FEW_DAYS, findDrops } from './find-drops.ts';
import { cannotRun, type Detector, type Judgement, keysOf } from './judgement.ts';

const LITTLE_LEFT = 0.3;

export const trafficDrop: Detector = {
  name: 'traffic_drop',
  judge({ stores: { gsc, workspace } }, site, known): Judgement {
    const property = searchPropertyOf(gsc, site);
    if (!property) return cannotRun('The site has no Search Console property.');
    // What an earlier property showed says nothing of this one.
    const { created_at: since, backfill_completed_at: loadedAt } = getSource(gsc, property.sourceId)!;
    const open = known.filter(({ opened_at }) => opened_at >= since);
    const last = property.dataThrough;
    if (last === null) return cannotRun('No Search Console days have been collected yet.', open);
    if (isSearchStale(last, new Date())) {
      return cannotRun(`No Search Console days have come in since ${plainDate(last)}.`, open, last);
    }
    const ofOwnPages = daysOfOwnPages({ gsc, workspace }, site, property);
    const compared = ofOwnPages ?? getPropertyDays(gsc, property, addDays(last, -DAYS_COMPARED), last);
    // Google lists the pages of a day later than its total.
    const end = compared.at(-1)?.date ?? last;
    const isKnown = ({ opened_at: openedAt }: AlertRow) =>
      openedAt > (loadedAt ?? '') || hasDropped(compared, openedAt, end);
    const found = findDrops(compared, end, knownDrops(open.filter(isKnown)));
    if (!found) {
      return cannotRun('It takes all the latest Search Console days, and six earlier weeks.', open, last);
    }
    const { days, drops } = found;
    if (drops.length === 0) return { evaluatedAt: last, conditions: [] };

    const first = addDays(end, 1 - days);
    // Google's days begin in the afternoon or evening of an Australian day, so the next one counts as well.
    const [holiday] = siteHolidays(workspace, site.site_uid, first, addDays(end, 1)).holidays;
    // One day explains little of a longer time.
    if (holiday && days === FEW_DAYS) {
      const text = `Fewer searches than usual, as ${holiday.name} (${plainDate(holiday.date)}) may explain.`;
      const quiet = [{ code: 'public_holiday' as const, subject: holiday.date, text }];
      return { evaluatedAt: last, conditions: [], undecided: keysOf(open), quiet };
    }
    const period = { startDate: first, endDate: end };
    const whose =
      uncountedInWords(workspace, site) ??
      (ofOwnPages
        ? 'Only its own pages are counted, worldwide.'
        : whoseSearches({ gsc, workspace }, site, property, period).whoseSearches);
    // Impressions also fall when programs stop reading results, and the whole year makes a quiet season look worse than it is.
    const ofClicks = drops.find(({ metric }) => metric === 'clicks');
    const isUrgent = ofClicks && !ofClicks.isLasting && ofClicks.latest <= LITTLE_LEFT * ofClicks.usual;
    // A better day doesn't make it less urgent, or the next bad one would be news again.
    const wasUrgent = ofClicks && open.some(({ severity }) => severity === 'high');
    return {
      evaluatedAt: last,
      conditions: [
        {
          kind: 'traffic_drop',
          severity: isUrgent || wasUrgent ? 'high' : 'medium',
          headline: headlineOf(drops[0]!, days),
          summary: `${plainDateRange(first, end)}: ${drops.map((drop) => inWords(drop, days)).join(', and ')}.${whose ? ` ${whose}` : ''}`,
          evidence: { ...period, drops },
        },
      ],
    };
  },
};

/**
 * The days of the site's own pages, where others in its property were clicked too: what drops there may be theirs, or hide
 * what the site lost. Null where it has the property to itself, or nobody can tell their pages apart.
 */
function daysOfOwnPages(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  property: SearchProperty,
): PropertyDay[] | null {
  const { gsc } = stores;
  const { own, others, unknown } = propertyOrigins(stores, site);
  if (others.length === 0 || others.some((origin) => own.includes(origin))) return null;
  const last = property.dataThrough!;
  const first = addDays(last, -DAYS_COMPARED);
  // More than a year of pages takes a while to read, and this is asked of each site every few minutes.
  const daysBySite = keptUntilChanged(
    gsc,
    'days of own pages',
    () => new Map<string, PropertyDay[] | null>(),
  );
  return daysBySite.getOrInsertComputed(JSON.stringify([property, own, others, unknown]), () => {
    // A new address that is no known site's may turn out to be where the site is moving to.
    const weeksAgo = addDays(last, -DAYS_OF_MOVING);
    const clicked = getClickedDays(
      gsc,
      property,
      unknown.map((origin) => [origin]),
      weeksAgo,
    );
    const maybeOwn = unknown.filter((_, index) => clicked[index]!.length === 0);
    const theirs = others.filter((origin) => !maybeOwn.includes(origin));
    const isShared = theirs.length > 0 && wereClicked(gsc, property, { at: theirs }, first, last);
    return isShared ? getPagesDays(gsc, property, [...own, ...maybeOwn], first, last) : null;
  });
}

/** Whether there has been a drop since an alert also beside the earlier days, which have been loaded after it. */
function hasDropped(days: readonly PropertyDay[], openedAt: string, end: string): boolean {
  const first = addDays(openedAt.slice(0, 10), -7);
  return datesBetween(first, end).some((last) => findDrops(days, last, null)?.drops.length);
}

/** What the open alert is about. */
function knownDrops([alert]: readonly AlertRow[]): Drops | null {
  if (!alert) return null;
  const { startDate, endDate, drops } = JSON.parse(alert.evidence_json);
  return { days: dayNumber(endDate) - dayNumber(startDate) + 1, drops };
}

function headlineOf({ metric, latest, usual, isLasting }: Drop, days: number): string {
  const what = metric === 'clicks' ? 'Clicks' : 'Impressions';
  const percent = percentLost({ latest, usual });
  if (isLasting) return `${what} ${percent}% below the year's usual`;
  return `${what} down ${percent}% ${days > FEW_DAYS ? `in ${days} days` : 'on the same weekdays'}`;
}

function inWords({ metric, latest, usual, isSeasonal, isLasting }: Drop, days: number): string {
  const found = plural(latest, metric === 'clicks' ? 'click' : 'impression');
  const compared = days > 7 ? `${days} days usually bring` : 'the same weekdays usually bring';
  const season = isLasting ? ' over the year' : isSeasonal ? ' at this time of year' : '';
  return `${found} where ${compared} ${formatInt(usual)}${season} (down ${percentLost({ latest, usual })}%)`;
}

function percentLost({ latest, usual }: Pick<Drop, 'latest' | 'usual'>): number {
  return Math.round((1 - latest / usual) * 100);
}
