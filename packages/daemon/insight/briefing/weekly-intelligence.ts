import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type {
  SiteWeek,
  WeeklyIntelligence,
  WeeklyIntelligenceInput,
  WeeklySite,
} from '#shared/briefing/weekly-intelligence.ts';
import { addDays } from '#shared/calendar-day.ts';
import { diagnoseHistory } from '#shared/history/diagnose-history.ts';
import { periodsEnding, type TwoPeriods } from '#shared/history/periods.ts';
import type { HistoryPeriod } from '#shared/history/site-history.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { readCommonSearchDay } from '../../portfolio/common-search-day.ts';
import { searchPropertyOf } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { compareHistory } from '../history/compare-history.ts';
import { historyPeriod } from '../history/history-period.ts';
import { gapStep } from '../search/latest-searches.ts';
import { stillLow } from '../still-low.ts';
import { yearBefore } from '../usual-change.ts';
import { briefedSites } from './briefed-sites.ts';
import { competitorChecks } from './competitor-checks.ts';
import { releaseChecks } from './release-checks.ts';
import { usualFindings } from './usual-findings.ts';
import { watchesInShort } from './watches-in-short.ts';
import { weeklyStanding } from './weekly-standing.ts';

const SITES_ON_PAGE = 5;
const DAYS = 7;
/** Google usually needs so long until the figures of a day are final. */
const USUAL_DAYS_BEHIND = 3;

/**
 * What the latest week brought several sites: those that are named, or a page of all. The week is the same for every
 * site and page, so that they can be compared; a site whose figures end earlier has fewer days of it.
 */
export function weeklyIntelligence(
  stores: TaskStores,
  { now, ...input }: WeeklyIntelligenceInput & { now: Date },
): WeeklyIntelligence {
  const { sites, ...page } = briefedSites(stores.workspace, input, SITES_ON_PAGE);
  const lastDay = readCommonSearchDay(stores) ?? addDays(pacificDateOf(now), -USUAL_DAYS_BEHIND);
  const weeks = periodsEnding(lastDay, DAYS);
  return {
    generatedAt: isoUtcNow(now),
    ...page,
    sites: sites.map((site) => weeklySite(stores, site, weeks, now)),
  };
}

function weeklySite(stores: TaskStores, site: SiteRow, weeks: TwoPeriods, now: Date): WeeklySite {
  const { gsc, workspace } = stores;
  const property = searchPropertyOf(gsc, site);
  const history = compareHistory(stores, { site, property, now }, { days: DAYS, ...weeks });
  const diagnosis = diagnoseHistory(history);
  const { search } = diagnosis.coverage;
  const before = yearBefore(weeks);
  const yearAgo = {
    previous: historyPeriod(stores, site, property, before.previous),
    current: historyPeriod(stores, site, property, before.current),
  };
  const standing = weeklyStanding(diagnosis, usualFindings(history, yearAgo));
  // A site that has vanished is shown too seldom for its weeks to be compared.
  const isQuiet = standing.state === 'steady' || (standing.state === 'waiting' && search === 'sparse');
  const low = isQuiet && property !== null && stillLow(stores, site, property, weeks);
  const hasGap = standing.state === 'waiting' && ['partial', 'missing'].includes(search);
  return {
    siteUid: site.site_uid,
    slug: site.slug,
    filterScope: history.filterScope,
    searchThrough: history.searchThrough,
    ...(history.whoseSearches && { whoseSearches: history.whoseSearches }),
    ...(history.whoseVisits && { whoseVisits: history.whoseVisits }),
    previous: siteWeek(history.previous),
    current: siteWeek(history.current),
    diagnosis,
    ...standing,
    ...(low && { state: 'attention' as const, ...low }),
    // Nobody can choose other weeks here, as in the site's history.
    ...(hasGap && property?.dataThrough && { next: gapStep(gsc, property, { days: DAYS, ...weeks }, now) }),
    watches: watchesInShort(stores, site, property, weeks),
    experiments: releaseChecks(stores, site, property),
    competitors: competitorChecks(workspace, site.site_uid, weeks.current),
  };
}

function siteWeek(period: HistoryPeriod): SiteWeek {
  const { startDate, endDate, searchDays, organicDays, aiDays } = period;
  const { clicks, impressions, sessions, aiSessions } = period;
  return {
    startDate,
    endDate,
    searchDays,
    organicDays,
    aiDays,
    clicks,
    impressions,
    sessions,
    aiSessions,
  };
}
