import { overwriteRecordsOf } from './backup/overwrite-records.ts';
import { saveSearchDays } from './collect/search-console/save-search-days.ts';
import { markHistoryComplete, useSearchProperty } from './collect/search-console/search-source.ts';
import { searchedPages } from './crawl/searched-pages.ts';
import { recentEnquiries, summariseEnquiries, summariseVerdicts } from './enquiries/summarise-enquiries.ts';
import { describeCrawlProblems } from './inbox/crawl-problems.ts';
import { storedConditions } from './inbox/stored-conditions.ts';
import { dailyBriefing } from './insight/briefing/daily-briefing.ts';
import { weeklyIntelligence } from './insight/briefing/weekly-intelligence.ts';
import { siteExperiments } from './insight/experiments/site-experiments.ts';
import { siteLearning } from './insight/experiments/site-learning.ts';
import { siteHistory } from './insight/history/site-history.ts';
import { investigation } from './insight/investigation/investigation.ts';
import { siteOpportunities } from './insight/opportunities/site-opportunities.ts';
import { pageChanges } from './insight/page-changes/page-changes.ts';
import { opportunityReview } from './insight/review/opportunity-review.ts';
import { competitorHistory } from './insight/rivals/competitor-history.ts';
import { rivalMonitor } from './insight/rivals/rival-monitor.ts';
import { rivalPages } from './insight/rivals/rival-pages.ts';
import { searchChanges } from './insight/search/search-changes.ts';
import { siteTimeline } from './insight/timeline/site-timeline.ts';
import { siteWatches } from './insight/watches/site-watches.ts';
import { readLivePage } from './live-checks/read-live-page.ts';
import { geoGridSnapshot } from './local-maps/geo-grid-snapshot.ts';
import { searchFigures } from './portfolio/search-figures.ts';
import { readJobHistory } from './proof/read-job-history.ts';
import { releaseReadiness } from './releases/release-readiness.ts';
import { releaseCards, siteReleases } from './releases/site-releases.ts';
import { clientReport } from './reports/monthly/client-report.ts';
import { writeSiteTables } from './site-export/write-site-tables.ts';
import { cleanOlderCopies } from './site-removal/older-copies.ts';
import {
  countSiteRecords,
  countSiteSearches,
  deleteSiteSearches,
  overwriteDeletedSearches,
} from './site-removal/site-searches.ts';
import { classifyQueries } from './sites/classify-queries.ts';
import { readContent } from './sources/web/read-content.ts';
import type { TaskStores } from './store-work/task-stores.ts';

/**
 * Everything that reads or writes too much for the service's main thread. Each domain gives its function here. Inputs and
 * outputs are plain data, and the functions have to declare them, since the types of `StoreWork` are made from these
 * tables.
 */
type StoreTasks = Readonly<Record<string, (stores: TaskStores, input: never) => unknown>>;

/** Anybody may have made it, so that reading it takes as long as possible. */
interface ServedPage {
  html: string;
  address: string;
}

/** These change the warehouse, so they run one after another, in one thread. */
export const writingTasks = {
  classifyQueries,
  useSearchProperty,
  saveSearchDays,
  markHistoryComplete,
  deleteSiteSearches,
  overwriteDeletedSearches,
  overwriteRecordsOf,
  cleanOlderCopies,
} satisfies StoreTasks;

export const readingTasks = {
  writeSiteTables,
  countSiteSearches,
  countSiteRecords,
  searchFigures,
  searchedPages,
  storedConditions,
  describeCrawlProblems,
  siteHistory,
  siteTimeline,
  pageChanges,
  rivalPages,
  competitorHistory,
  rivalMonitor,
  siteOpportunities,
  siteWatches,
  dailyBriefing,
  weeklyIntelligence,
  investigation,
  searchChanges,
  siteExperiments,
  siteLearning,
  opportunityReview,
  releaseReadiness,
  siteReleases,
  releaseCards,
  geoGridSnapshot,
  summariseEnquiries,
  summariseVerdicts,
  recentEnquiries,
  clientReport,
  readJobHistory,
  readPage: (_stores: TaskStores, { html, address }: ServedPage) => readContent(html, address),
  readLivePage: (_stores: TaskStores, { html, address }: ServedPage) => readLivePage(html, address),
} satisfies StoreTasks;
