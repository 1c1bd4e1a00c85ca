/*
 * Turns the old portfolio into a plan by comparing it with what the stores hold. Each old site is
 * matched to a stored one or given a new id, and releases and history files that are stored
 * already drop out. Sites are planned first, because the map from their old short names to their
 * ids then decides which charges and keyword figures come along. What an earlier import wrote is
 * recognised by its content or its date, so it isn't planned a second time.
 */
import { createHash } from 'node:crypto';
import { listSiteTombstones, siteIdHash } from '#engine/backup/site-tombstones.ts';
import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { all } from '#engine/storage/query.ts';
import {
  getKeywordMetricsForSite,
  type KeywordMetric,
  type SiteKeywordMetrics,
} from '#engine/storage/spend/keyword-metrics.ts';
import type { HistoricalCharge } from '#engine/storage/spend/spend-ledger.ts';
import { listReleases } from '#engine/storage/workspace/releases.ts';
import { purgePendingFor, removalConflict } from '#engine/storage/workspace/site-removal.ts';
import { assertSiteTimeZone } from '#engine/storage/workspace/site-time-zone.ts';
import {
  canonicalSlug,
  getSiteByDomain,
  getSiteBySlug,
  type SiteRow,
} from '#engine/storage/workspace/sites.ts';
import type { SiteInput } from '#engine/storage/workspace/upsert-site.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { normalizeDomain, normalizeKeyword } from '#shared/canonical-text.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { LegacyNewSite } from '#shared/daemon-registry/outputs/legacy-import.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { Repository } from '../repositories/find-repositories.ts';
import { repositoryOf } from '../repositories/match-repositories.ts';
import {
  amount,
  type HistoryFile,
  type OldPortfolio,
  type OldRelease,
  type OldSite,
  type Row,
} from './old-portfolio.ts';
import { incomingSettings } from './site-changes.ts';

/** One site of the old portfolio, with all that would come in with it. */
export interface PlannedSite {
  siteUid: string;
  old: OldSite;
  /** Null for a new one */
  site: SiteRow | null;
  matchedBy: 'domain' | 'slug';
  settings: SiteInput;
  groupFrom: LegacyNewSite['groupFrom'];
  /** It is new, or the owner wants it updated. */
  isTaken: boolean;
  /**
   * Only those that aren't stored yet. They are worked out for sites that are left alone too, so
   * that the report can tell what an update would add.
   */
  releases: OldRelease[];
  history: HistoryFile[];
  hasRepo: boolean;
}

export interface ImportPlan {
  sites: PlannedSite[];
  /** The sites with past charges, by their old short names */
  charged: ReadonlySet<string>;
  charges: HistoricalCharge[];
  keywords: KeywordMetric[];
}

/** Works out everything that an import writes, and writes nothing. */
export function planImport(
  stores: WorkspaceManager,
  portfolio: OldPortfolio,
  input: DaemonInput<'import.legacy'>,
  repositories: readonly Repository[],
): ImportPlan {
  const updated = new Set(input.overwriteSiteUids);
  const taken = new Set<string>();
  const sites = portfolio.readSites(input.googleConfigPath).flatMap((old): PlannedSite[] => {
    // A site that fails becomes a warning and the others go on. Its charges and keyword figures
    // stay out with it, since it never gets into siteUids.
    try {
      const planned = planSite(stores, portfolio, old, { ...input, updated, repositories });
      // Two old sites can lead to the same stored one, for instance one by its domain and the
      // other by its short name. The first of them keeps it.
      if (!taken.has(planned.siteUid)) {
        taken.add(planned.siteUid);
        return [planned];
      }
      portfolio.warnings.push(`${old.name ?? old.slug} was left out: it is the same site as another one.`);
    } catch (error) {
      portfolio.warnings.push(`${old.name ?? old.slug} was left out. ${plainErrorMessage(error)}`);
    }
    return [];
  });
  // Keyed by the old short name, because the CSV rows carry that. A site that is left alone has no
  // entry, which the planning of charges and keywords reads as a sign to drop its rows.
  const siteUids = new Map(
    sites.filter(({ isTaken }) => isTaken).map(({ old, siteUid }) => [old.slug, siteUid]),
  );
  const spend = newSpend(stores, portfolio.readSpend());
  // The charged names come from all new charges, before planCharges drops those of sites that are
  // left alone, so the report can mention these as well.
  return {
    sites,
    charged: new Set(spend.map(({ row }) => row.site ?? '')),
    charges: planCharges(spend, siteUids),
    keywords: planKeywords(stores, portfolio, siteUids),
  };
}

interface PlanOptions extends Pick<DaemonInput<'import.legacy'>, 'siteGroups'> {
  /** Sites that are here already, and that the owner wants updated */
  updated: ReadonlySet<string>;
  repositories: readonly Repository[];
}

function planSite(
  stores: WorkspaceManager,
  portfolio: OldPortfolio,
  old: OldSite,
  { siteGroups = {}, updated, repositories }: PlanOptions,
): PlannedSite {
  const { workspace } = stores;
  const domain = normalizeDomain(old.domain ?? old.url);
  // The domain goes before the short name: if each belongs to a different stored site, the one
  // with the domain is matched.
  const sameDomain = getSiteByDomain(workspace, domain);
  const site = sameDomain ?? getSiteBySlug(workspace, old.slug);
  if (purgePendingFor(workspace, canonicalSlug(old.slug), domain, null)) throw removalConflict();
  const settings = incomingSettings(old, site);
  // incomingSettings passes on a time zone that it can't make out, so it has to be refused here,
  // while nothing is written yet.
  assertSiteTimeZone(settings.time_zone);
  const siteUid = site?.site_uid ?? newSiteUid(stores, domain);
  // A short name such as constructor fits the schema, and a plain lookup would find an inherited
  // member under it.
  const chosen = Object.hasOwn(siteGroups, old.slug) ? siteGroups[old.slug] : undefined;
  const guessed = guessGroup(old);
  // Of two old lines with the same date and label the later one is kept. Pairs that the store has
  // already are taken out below.
  const releases = new Map(
    portfolio.readReleases(old.slug).map((each) => [`${each.date} ${each.label}`, each]),
  );
  for (const { release_date, label } of listReleases(workspace, siteUid)) {
    releases.delete(`${release_date} ${label}`);
  }
  const repo = site ? undefined : (old.codeFolder ?? repositoryOf(domain, repositories)?.repository.path);
  // The group is the owner's choice, else the old portfolio's, else the guess, else custom.
  // groupFrom tests the same order and has to change along with it; where custom is the last
  // resort it says none.
  return {
    siteUid,
    old,
    site,
    matchedBy: sameDomain ? 'domain' : 'slug',
    settings: {
      ...settings,
      site_uid: siteUid,
      // A site that is here keeps its group unless the old portfolio names one, and always keeps its code folder.
      ...(!site && { client_group: chosen ?? old.group ?? guessed ?? 'custom', repo_path: repo }),
    },
    groupFrom: chosen ? 'chosen' : old.group ? 'old_portfolio' : guessed ? 'guessed' : 'none',
    isTaken: site === null || updated.has(siteUid),
    releases: [...releases.values()],
    history: newHistory(workspace, siteUid, portfolio.readHistory(old.slug)),
    hasRepo: Boolean(repo),
  };
}

/** An earlier import kept its files as evidence of their figures. */
function newHistory({ db }: WorkspaceStore, siteUid: string, found: readonly HistoryFile[]): HistoryFile[] {
  // Files with the same bytes share a digest and count once. The comparison works because
  // addHistory puts the digest of each file on an import run of the same site.
  const files = new Map(found.map((file) => [sha256(file.content), file]));
  const kept = all<{ digest: string }>(
    db,
    `SELECT payload_blob_sha256 AS digest FROM collection_runs
     WHERE site_uid = :siteUid AND run_kind = 'import' AND payload_blob_sha256 IS NOT NULL`,
    { siteUid },
  );
  for (const { digest } of kept) files.delete(digest);
  return [...files.values()];
}

/**
 * Always the same for a domain, so that an import which was cut short is completed by the next. A site that was removed
 * for good comes back under another: backups know the removed one by its id.
 */
function newSiteUid({ control, authority }: WorkspaceManager, domain: string): string {
  const removed = new Set(listSiteTombstones(control).map(({ identity_sha256 }) => identity_sha256));
  // Counts up until an id is free. If the id for time 0 belongs to a site that was removed for
  // good, time 1 gives the next, and later imports arrive at that same one.
  for (let time = 0; ; time += 1) {
    const text = `legacy-site:${authority.workspace_id}:${domain}:${time}`;
    const hex = sha256(text);
    // Lays 32 hex digits out as a UUID, 8-4-4-4-12. The digits at positions 12 and 16 give way to
    // an 8 each: the first marks version 8, meant for custom contents, the second the usual
    // variant.
    const siteUid = `${hex.slice(0, 8)}-${hex.slice(8, 12)}-8${hex.slice(13, 16)}-8${hex.slice(17, 20)}-${hex.slice(20, 32)}`;
    if (!removed.has(siteIdHash(siteUid))) return siteUid;
  }
}

function guessGroup({ appStoreId, businessProfile, mapsQueries }: OldSite): LegacyNewSite['group'] | null {
  // The app id is looked at first, so an app that also has maps queries is still an own_app.
  if (appStoreId) return 'own_app';
  return businessProfile || mapsQueries.length > 0 ? 'local_client' : null;
}

/** The charges that aren't here yet. Each is known by what it says, and by its place among equals. */
function newSpend({ dfs }: WorkspaceManager, spend: readonly Row[]): { row: Row; cacheKey: string }[] {
  const keys = all<{ key: string }>(
    dfs.db,
    "SELECT cache_key AS key FROM dfs_spend_ledger WHERE status = 'imported' AND cache_key LIKE 'legacy:%'",
  );
  const isHere = new Set(keys.map(({ key }) => key));
  const equals = new Map<string, number>();
  return spend.flatMap((row) => {
    // Two identical lines are two charges: they get the places 0 and 1, and so different keys. If
    // a later file holds that line three times, only the one at place 2 is new.
    const place = equals.get(JSON.stringify(row)) ?? 0;
    equals.set(JSON.stringify(row), place + 1);
    // The key has to come out the same on each import. With any change to this text, charges
    // stored earlier would look new and be added again.
    const cacheKey = `legacy:${sha256(`${place} ${JSON.stringify(row)}`)}`;
    return isHere.has(cacheKey) ? [] : [{ row, cacheKey }];
  });
}

/** Charges of sites that are left alone stay out. */
function planCharges(
  spend: ReturnType<typeof newSpend>,
  siteUids: ReadonlyMap<string, string>,
): HistoricalCharge[] {
  return spend.flatMap(({ row, cacheKey }) => {
    const { site, time, command, endpoint, task, cost_usd } = row;
    // There are three outcomes: the id of a taken site, null for a charge that names no site and
    // is kept without one, and undefined for a site that isn't taken. The last is dropped and
    // still counts as new in a later import.
    const siteUid = site ? siteUids.get(site) : null;
    if (siteUid === undefined) return [];
    const tsUtc = isoUtcNow(new Date(time!));
    // A cost of 0.0125 becomes 12500 micros. The old line has a single cost, which serves as both
    // estimate and actual.
    const micros = Math.round(amount(cost_usd)! * 1e6);
    return [
      {
        tsUtc,
        dayUtc: tsUtc.slice(0, 10),
        siteUid,
        command: command || 'import',
        endpoint: endpoint || '',
        cacheKey,
        taskId: task || null,
        estimatedMicros: micros,
        actualMicros: micros,
        note: 'Imported from the earlier scripts',
      },
    ];
  });
}

/** Figures never replace newer ones. */
function planKeywords(
  { dfs }: WorkspaceManager,
  portfolio: OldPortfolio,
  siteUids: ReadonlyMap<string, string>,
): KeywordMetric[] {
  // Stored figures are loaded once for each pair of location and language. They stay as loaded
  // while rows are planned, so several rows for one keyword can all pass.
  const markets = new Map<string, SiteKeywordMetrics['byKeyword']>();
  // The newest of several figures for a keyword is written last.
  const rows = portfolio.readKeywords().sort((a, b) => a.date!.localeCompare(b.date!));
  return rows.flatMap((row) => {
    const siteUid = row.site ? siteUids.get(row.site) : null;
    if (siteUid === undefined) return [];
    const keyword = normalizeKeyword(row.keyword!);
    const [locationCode, languageCode] = [Number(row.location), row.language || 'en'];
    const known = markets.getOrInsertComputed(
      `${locationCode} ${languageCode}`,
      () => getKeywordMetricsForSite(dfs, '', locationCode, languageCode).byKeyword,
    );
    const updatedAt = `${row.date}T00:00:00Z`;
    // A figure counts from midnight UTC of its day, so one stored at nine that same morning stays.
    // Equal times are skipped too, which keeps a second import from writing the same figures
    // again.
    if ((known.get(keyword)?.updated_at ?? '') >= updatedAt) return [];
    // A cell that is empty or no amount stays null, so that a missing figure isn't taken for a
    // real zero.
    const volume = amount(row.volume);
    return [
      {
        keyword,
        locationCode,
        languageCode,
        searchVolume: volume === null ? null : Math.round(volume),
        keywordDifficulty: amount(row.difficulty) === null ? null : Math.round(amount(row.difficulty)!),
        cpc: amount(row.cpc),
        mainIntent: row.intent || null,
        noData: false,
        siteUid,
        updatedAt,
      },
    ];
  });
}

function sha256(content: string | Buffer): string {
  return createHash('sha256').update(content).digest('hex');
}
