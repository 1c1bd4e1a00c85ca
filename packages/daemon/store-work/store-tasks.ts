import type { SoughtSite, TreatedRows } from '#engine/site-data/site-rows.ts';
import { shrinkDatabase } from '#engine/storage/generations/compact-workspace.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { BriefingInput, DailyBriefing } from '#shared/briefing/daily-briefing.ts';
import type { WeeklyIntelligence, WeeklyIntelligenceInput } from '#shared/briefing/weekly-intelligence.ts';
import type { CompetitorHistory } from '#shared/competitors/competitor-history.ts';
import type { RivalMonitor } from '#shared/competitors/rival-monitor.ts';
import type { ClientReportData } from '#shared/daemon-registry/client-report.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { GeoGridSnapshot } from '#shared/daemon-registry/outputs/geo-grid.ts';
import type { SiteReleases } from '#shared/daemon-registry/outputs/releases.ts';
import type { SiteOpportunities, SiteTimeline } from '#shared/daemon-registry/outputs/site-lenses.ts';
import type { PageChanges, PageChangesInput } from '#shared/history/page-changes.ts';
import type { SiteExperiments, SiteExperimentsInput } from '#shared/history/site-experiments.ts';
import type { SiteHistory, SiteHistoryInput } from '#shared/history/site-history.ts';
import type { SiteLearning, SiteLearningInput } from '#shared/history/site-learning.ts';
import type { SiteWatches } from '#shared/history/site-watches.ts';
import type { OpportunityReview } from '#shared/inbox/opportunity-review.ts';
import type { Investigation, InvestigationInput } from '#shared/search/investigation.ts';
import type { SiteSearchChanges } from '#shared/search/search-changes.ts';
import {
  type DayFailure,
  type FetchedDays,
  saveSearchDays,
} from '../collect/search-console/save-search-days.ts';
import {
  type CompleteHistory,
  markHistoryComplete,
  type PropertyInUse,
  useSearchProperty,
} from '../collect/search-console/search-source.ts';
import type { Condition } from '../conditions/condition.ts';
import { type SearchedPage, searchedPages } from '../crawl/searched-pages.ts';
import { describeCrawlProblems } from '../inbox/crawl-problems.ts';
import { storedConditions } from '../inbox/stored-conditions.ts';
import { dailyBriefing } from '../insight/briefing/daily-briefing.ts';
import { weeklyIntelligence } from '../insight/briefing/weekly-intelligence.ts';
import { siteExperiments } from '../insight/experiments/site-experiments.ts';
import { siteLearning } from '../insight/experiments/site-learning.ts';
import { siteHistory } from '../insight/history/site-history.ts';
import { investigation } from '../insight/investigation/investigation.ts';
import { type OpportunitiesRequest, siteOpportunities } from '../insight/opportunities/site-opportunities.ts';
import { pageChanges } from '../insight/page-changes/page-changes.ts';
import { opportunityReview, type ReviewRequest } from '../insight/review/opportunity-review.ts';
import { competitorHistory } from '../insight/rivals/competitor-history.ts';
import { type RivalMonitorRequest, rivalMonitor } from '../insight/rivals/rival-monitor.ts';
import { rivalPages } from '../insight/rivals/rival-pages.ts';
import { type SearchChangesRequest, searchChanges } from '../insight/search/search-changes.ts';
import { siteTimeline, type TimelineRequest } from '../insight/timeline/site-timeline.ts';
import { siteWatches } from '../insight/watches/site-watches.ts';
import { geoGridSnapshot } from '../local-maps/geo-grid-snapshot.ts';
import { type SearchFigures, searchFigures } from '../portfolio/search-figures.ts';
import { type JobHistory, type JobHistoryInput, readJobHistory } from '../proof/read-job-history.ts';
import { type Readiness, releaseReadiness } from '../releases/release-readiness.ts';
import { siteReleases } from '../releases/site-releases.ts';
import { clientReport, type ReportRequest } from '../reports/monthly/client-report.ts';
import { type TablesWanted, type WrittenTable, writeSiteTables } from '../site-export/write-site-tables.ts';
import { type CleanedCopies, cleanOlderCopies } from '../site-removal/older-copies.ts';
import {
  countSiteSearches,
  deleteSiteSearches,
  overwriteDeletedSearches,
} from '../site-removal/site-searches.ts';
import { classifyQueries } from '../sites/classify-queries.ts';

/** The stores as a task's own thread has them open. Only the writing thread may change the warehouse. */
export interface TaskStores {
  readonly dataDir: string;
  readonly gsc: GscStore;
  /** Read-only: the service's main thread does all writes to the workspace. */
  readonly workspace: WorkspaceStore;
}

export interface StoreTask<Input, Output> {
  /** Whether it changes the warehouse. Such tasks run one after another, in one thread. */
  writes: boolean;
  run: (stores: TaskStores, input: Input) => Output;
}

/** Everything that reads or writes too much for the service's main thread. Inputs and outputs are plain data. */
export const storeTasks = {
  classifyQueries: { writes: true, run: classifyQueries } satisfies StoreTask<string, string | null>,
  useSearchProperty: { writes: true, run: useSearchProperty } satisfies StoreTask<PropertyInUse, number>,
  saveSearchDays: { writes: true, run: saveSearchDays } satisfies StoreTask<FetchedDays, DayFailure[]>,
  markHistoryComplete: { writes: true, run: markHistoryComplete } satisfies StoreTask<CompleteHistory, void>,
  shrinkWarehouse: { writes: true, run: ({ gsc }) => shrinkDatabase(gsc) } satisfies StoreTask<
    undefined,
    void
  >,
  deleteSiteSearches: { writes: true, run: deleteSiteSearches } satisfies StoreTask<SoughtSite, TreatedRows>,
  overwriteDeletedSearches: { writes: true, run: overwriteDeletedSearches } satisfies StoreTask<
    undefined,
    void
  >,
  cleanOlderCopies: { writes: true, run: cleanOlderCopies } satisfies StoreTask<
    { paths: string[]; site: SoughtSite },
    CleanedCopies
  >,
  writeSiteTables: { writes: false, run: writeSiteTables } satisfies StoreTask<TablesWanted, WrittenTable[]>,
  countSiteSearches: { writes: false, run: countSiteSearches } satisfies StoreTask<SoughtSite, TreatedRows>,
  searchFigures: { writes: false, run: searchFigures } satisfies StoreTask<
    ReadonlySet<string>,
    Map<string, SearchFigures>
  >,
  searchedPages: { writes: false, run: searchedPages } satisfies StoreTask<string, SearchedPage[]>,
  storedConditions: { writes: false, run: storedConditions } satisfies StoreTask<Date, Condition[]>,
  describeCrawlProblems: { writes: false, run: describeCrawlProblems } satisfies StoreTask<
    Condition[],
    Condition[]
  >,
  siteHistory: { writes: false, run: siteHistory } satisfies StoreTask<
    SiteHistoryInput & { now: Date },
    SiteHistory
  >,
  siteTimeline: { writes: false, run: siteTimeline } satisfies StoreTask<TimelineRequest, SiteTimeline>,
  pageChanges: { writes: false, run: pageChanges } satisfies StoreTask<
    PageChangesInput & { now: Date },
    PageChanges
  >,
  rivalPages: { writes: false, run: rivalPages } satisfies StoreTask<string, string[]>,
  competitorHistory: { writes: false, run: competitorHistory } satisfies StoreTask<string, CompetitorHistory>,
  rivalMonitor: { writes: false, run: rivalMonitor } satisfies StoreTask<RivalMonitorRequest, RivalMonitor>,
  siteOpportunities: { writes: false, run: siteOpportunities } satisfies StoreTask<
    OpportunitiesRequest,
    SiteOpportunities
  >,
  siteWatches: { writes: false, run: siteWatches } satisfies StoreTask<
    { siteUid: string; now: Date },
    SiteWatches
  >,
  dailyBriefing: { writes: false, run: dailyBriefing } satisfies StoreTask<
    BriefingInput & { now: Date },
    DailyBriefing
  >,
  weeklyIntelligence: { writes: false, run: weeklyIntelligence } satisfies StoreTask<
    WeeklyIntelligenceInput & { now: Date },
    WeeklyIntelligence
  >,
  investigation: { writes: false, run: investigation } satisfies StoreTask<
    InvestigationInput & { now: Date },
    Investigation
  >,
  searchChanges: { writes: false, run: searchChanges } satisfies StoreTask<
    SearchChangesRequest,
    SiteSearchChanges
  >,
  siteExperiments: { writes: false, run: siteExperiments } satisfies StoreTask<
    SiteExperimentsInput,
    SiteExperiments
  >,
  siteLearning: { writes: false, run: siteLearning } satisfies StoreTask<
    SiteLearningInput & { now: Date },
    SiteLearning
  >,
  opportunityReview: { writes: false, run: opportunityReview } satisfies StoreTask<
    ReviewRequest,
    OpportunityReview
  >,
  releaseReadiness: { writes: false, run: releaseReadiness } satisfies StoreTask<string | null, Readiness[]>,
  siteReleases: { writes: false, run: siteReleases } satisfies StoreTask<string, SiteReleases>,
  geoGridSnapshot: { writes: false, run: geoGridSnapshot } satisfies StoreTask<
    DaemonInput<'geoGrid.snapshot'>,
    GeoGridSnapshot
  >,
  clientReport: { writes: false, run: clientReport } satisfies StoreTask<ReportRequest, ClientReportData>,
  readJobHistory: { writes: false, run: readJobHistory } satisfies StoreTask<JobHistoryInput, JobHistory>,
};

export type StoreTasks = typeof storeTasks;
export type StoreTaskName = keyof StoreTasks;
export type TaskInput<Name extends StoreTaskName> = Parameters<StoreTasks[Name]['run']>[1];
export type TaskOutput<Name extends StoreTaskName> = ReturnType<StoreTasks[Name]['run']>;
