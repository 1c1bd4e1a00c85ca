/*
 * Runs the import of an old portfolio from start to end: it reads the folder, has a plan made,
 * turns the plan into a report, and writes the plan unless this is a dry run. Evidence files are
 * saved first, then charges and keyword figures, then the sites with their queries, releases and
 * history. A dry run goes through the same planning, so it tells the figures that a real run on
 * unchanged data would.
 */
import { upsertKeywordMetric } from '#engine/storage/spend/keyword-metrics.ts';
import { insertHistoricalLedgerRow } from '#engine/storage/spend/spend-ledger.ts';
import { wholePath } from '#engine/storage/whole-path.ts';
import { finishCollectionRun, startCollectionRun } from '#engine/storage/workspace/collection-runs.ts';
import { upsertMetricObservations } from '#engine/storage/workspace/metric-observations.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { upsertSite } from '#engine/storage/workspace/upsert-site.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { LegacyImportResult } from '#shared/daemon-registry/outputs/legacy-import.ts';
import { pageMeant } from '#shared/page-address.ts';
import { plural } from '#shared/plain-number.ts';
import { sumOf } from '#shared/sum.ts';
import { saveEvidence } from '../evidence/save-evidence.ts';
import { joinRunning } from '../jobs/join-running.ts';
import { findRepositories, type Repository } from '../repositories/find-repositories.ts';
import { noteCode } from '../repositories/note-code.ts';
import type { ServiceContext } from '../service-context.ts';
import { followSettings } from '../sites/follow-settings.ts';
import { trackQueries } from '../sites/tracked-queries.ts';
import { type HistoryFile, OldPortfolio } from './old-portfolio.ts';
import { type ImportPlan, type PlannedSite, planImport } from './plan-import.ts';
import { changedFields } from './site-changes.ts';

const SOURCE = 'legacy_import';

/**
 * A history file with the digest that saveEvidence gave for it. The digest goes on the collection
 * run, where the next import looks for files that it needn't take again.
 */
interface KeptHistory extends HistoryFile {
  sha256: string;
}

/** Takes over a portfolio that the earlier scripts kept, or tells what that would do. */
export function importLegacy(
  service: ServiceContext,
  input: DaemonInput<'import.legacy'>,
): Promise<LegacyImportResult> {
  return joinRunning(service.stores, input, async () => {
    const portfolio = new OldPortfolio(wholePath(input.seoRoot, 'seoRoot'));
    const repositories: Repository[] = [];
    for (const folder of input.searchRepoDirs ?? []) {
      repositories.push(...(await findRepositories(wholePath(folder, 'searchRepoDirs'))));
    }
    const plan = planImport(service.stores, portfolio, input, repositories);
    // The report is made before anything is written, because it compares the incoming settings
    // with the site rows as the plan read them. The warnings are complete by now, since planning
    // has done all the reading.
    const report = reportOn(plan, input, portfolio.warnings);
    if (!report.dryRun) await carryOut(service, plan);
    return report;
  });
}

/**
 * One transaction for each store, the workspace's last: cut short in between, the sites are still missing, and the next
 * import finds under their ids what this one had written.
 */
async function carryOut(service: ServiceContext, { sites, charges, keywords }: ImportPlan): Promise<void> {
  const { layout, dfs, workspace } = service.stores;
  const taken = sites.filter(({ isTaken }) => isTaken);
  const kept = new Map<string, KeptHistory[]>();
  for (const { siteUid, history } of taken) {
    const files: KeptHistory[] = [];
    // Evidence is saved before a transaction opens, because it has to be awaited and the callbacks
    // of joinWrites don't await. If a later step fails, no run names these files yet, so the next
    // import still counts them as new.
    for (const file of history) files.push({ ...file, sha256: await saveEvidence(layout, file.content) });
    kept.set(siteUid, files);
  }
  joinWrites(dfs.db, () => {
    for (const charge of charges) insertHistoricalLedgerRow(dfs, charge);
    for (const keyword of keywords) upsertKeywordMetric(dfs, keyword);
  });
  const stored = joinWrites(workspace.db, () =>
    taken.map((planned) => {
      // The site row goes first: its queries, releases and runs refer to its id, and pageMeant
      // needs the stored row to read the old page addresses. A page that pageMeant makes nothing
      // of is kept as written.
      const site = upsertSite(workspace, planned.settings);
      addQueries(workspace, planned);
      for (const { date, label, commit, pages, notes } of planned.releases) {
        createRelease(workspace, {
          siteUid: planned.siteUid,
          releaseDate: date,
          label,
          commitSha: commit,
          affectedPrefixes: pages.map((page) => pageMeant(site, page) ?? page),
          notes,
        });
      }
      for (const file of kept.get(planned.siteUid)!) addHistory(workspace, planned.siteUid, file);
      return site;
    }),
  );
  // Comes after the workspace transaction, so that it works on the rows which that transaction
  // returned.
  for (const site of stored) followSettings(service, site);
  await noteCode(service.stores, stored);
}

function addQueries(workspace: WorkspaceStore, { siteUid, old }: PlannedSite): void {
  if (old.searchQueries.length > 0) {
    trackQueries(workspace, { siteUid, queries: old.searchQueries, kinds: ['serp_google'] });
  }
  if (old.mapsQueries.length > 0) {
    trackQueries(workspace, { siteUid, queries: old.mapsQueries, kinds: ['maps_grid'] });
  }
}

/** The file itself stays as evidence of its figures. */
function addHistory(workspace: WorkspaceStore, siteUid: string, { days, sha256 }: KeptHistory): void {
  // The run is started first because each observation carries its id. A file without a single
  // usable day gets a run too, and so isn't taken up again by the next import.
  const { id: runId } = startCollectionRun(workspace, { siteUid, runKind: 'import' });
  finishCollectionRun(workspace, runId, {
    status: 'ok',
    summary: { days: days.length },
    payloadBlobSha256: sha256,
  });
  // Each day becomes three observations, so a file of 28 days gives 84. A day without a position
  // gets one with a null value.
  upsertMetricObservations(
    workspace,
    days.flatMap(({ date, clicks, impressions, position }) =>
      Object.entries({
        search_clicks: clicks,
        search_impressions: impressions,
        search_position: position,
      }).map(([metricKey, valueNum]) => ({
        siteUid,
        observedDate: date,
        source: SOURCE,
        metricKey,
        valueNum,
        runId,
      })),
    ),
  );
}

/**
 * When dryRun is left out it counts as true. importLegacy reads the value back from this report to
 * decide about writing, so this default is what keeps an import without that setting from changing
 * the stores.
 */
function reportOn(
  { sites, charges, keywords, charged }: ImportPlan,
  { dryRun = true }: DaemonInput<'import.legacy'>,
  warnings: string[],
): LegacyImportResult {
  const taken = sites.filter(({ isTaken }) => isTaken);
  // With five sites planned, three of them new and one of the other two to be updated, taken holds
  // four: three count as imported, one as updated and one as left alone.
  const added = taken.filter(({ site }) => site === null);
  // Sites that are here already are listed even when they aren't taken, with what an update would
  // change and add.
  const existing = sites.filter(({ site }) => site !== null);
  const total = (count: (planned: PlannedSite) => number) => sumOf(taken, count);
  return {
    dryRun,
    sitesImported: added.length,
    sitesUpdated: taken.length - added.length,
    sitesLeftAlone: sites.length - taken.length,
    releasesImported: total(({ releases }) => releases.length),
    trackedTargetsImported: total(({ old }) => old.searchQueries.length + old.mapsQueries.length),
    historyRowsImported: total(({ history }) => sumOf(history, ({ days }) => days.length)),
    blobsStored: total(({ history }) => history.length),
    dfsLedgerRowsImported: charges.length,
    dfsKeywordMetricsImported: keywords.length,
    reposMatched: added.filter(({ hasRepo }) => hasRepo).length,
    googlePropertiesAvailable: [...new Set(sites.flatMap(({ old }) => old.searchConsole ?? []))],
    warnings,
    existingSites: existing.map(
      ({ siteUid, site, old, matchedBy, settings, isTaken, releases, history }) => ({
        siteUid,
        slug: site!.slug,
        name: site!.name,
        domain: site!.domain,
        matchedBy,
        fields: changedFields(site!, settings),
        alsoAdds: [
          ...(releases.length > 0 ? [plural(releases.length, 'release')] : []),
          ...(history.length > 0 ? [plural(history.length, 'search history file')] : []),
          ...(charged.has(old.slug) ? ['its past DataForSEO charges'] : []),
        ],
        overwrite: isTaken,
      }),
    ),
    newSites: added.map(({ old, settings, groupFrom }) => ({
      slug: old.slug,
      name: settings.name,
      domain: settings.domain ?? '',
      group: settings.client_group!,
      groupFrom,
    })),
  };
}
