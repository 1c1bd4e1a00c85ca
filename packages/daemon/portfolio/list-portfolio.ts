/*
 * Builds the portfolio table. The figures of the sites are gathered first, mostly as maps by site,
 * and then joined into one row for each site that the filter lets through. Search figures and
 * enquiries are awaited from `storeWork`; the rest is read straight from the stores afterwards,
 * without another wait in between.
 */
import { monthSpendBySite } from '#engine/storage/spend/spend-sums.ts';
import { listGa4Periods, listPortfolioFigures } from '#engine/storage/workspace/portfolio-figures.ts';
import { listReleases } from '#engine/storage/workspace/releases.ts';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { addDays } from '#shared/calendar-day.ts';
import { compareNames } from '#shared/compare-names.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { activeFreeze } from '#shared/releases/active-freeze.ts';
import { siteTags } from '#shared/site-tags.ts';
import { utcDay, utcMonth } from '#shared/stored-time.ts';
import { sumOf } from '#shared/sum.ts';
import { searchActivity } from '../collect/search-activity.ts';
import type { ServiceContext } from '../service-context.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { whoseVisits } from '../sites/whose-figures.ts';

type Filter = NonNullable<DaemonInput<'portfolio.list'>>;

const PERIOD = 28;
/** Traffic that stopped coming longer ago says nothing of how a site does now. */
const MOST_DAYS_OLD = 7;

/** Every site with its latest 28 days. What isn't known of a site is null. */
export async function listPortfolio(
  service: ServiceContext,
  filter: Filter = {},
): Promise<DaemonOutput<'portfolio.list'>> {
  const { stores, storeWork } = service;
  const activityOf = searchActivity(service);
  const searches = await storeWork.read(
    'searchFigures',
    new Map(listSites(stores.workspace).map((site) => [site.site_uid, activityOf(site)])),
  );
  const enquiries = await storeWork.read('recentEnquiries', PERIOD);
  // Taken once, after the waiting, so that the age of the traffic, the month of the spend and the
  // day of a freeze go by the same moment.
  const now = new Date();
  const { workspace, dfs } = stores;
  const traffic = bySite(listGa4Periods(workspace, addDays(utcDay(now), -MOST_DAYS_OLD)));
  const figures = bySite(listPortfolioFigures(workspace));
  const spend = monthSpendBySite(dfs, utcMonth(now));
  const releases = Map.groupBy(listReleases(workspace), ({ site_uid }) => site_uid);

  // The sites are listed again after the waiting. One added meanwhile has no search figures yet,
  // and `searches.get(site_uid)!` below counts on them, so it is left out until the next call.
  const rows = listSites(workspace)
    .filter((site) => isWanted(site, filter) && searches.has(site.site_uid))
    .sort(compareNames)
    .map((site) => {
      const { site_uid } = site;
      const known = figures.get(site_uid)!;
      const freeze = activeFreeze(releases.get(site_uid) ?? [], dayOfSite(site, now));
      return {
        site_uid,
        slug: site.slug,
        name: site.name,
        domain: site.domain,
        client_group: site.client_group,
        has_repo: site.has_repo === 1,
        repo_path: site.repo_path,
        ...searches.get(site_uid)!,
        ga4_organic_sessions_28d: traffic.get(site_uid)?.organic_sessions ?? null,
        ga4_key_events_raw_28d: traffic.get(site_uid)?.key_events ?? null,
        ...whoseVisits(workspace, site),
        verified_enquiries_28d: known.has_lead_receipts ? (enquiries.get(site_uid) ?? null) : null,
        has_lead_receipts: known.has_lead_receipts === 1,
        home_http_status: known.http_status,
        active_freeze_until: freeze.until,
        has_active_freeze: freeze.active,
        pending_actions: known.open_crawl_findings,
        mtd_spend_micros: spend.get(site_uid) ?? 0,
        last_run_at: known.last_run_at,
      };
    });
  // Both totals are of the rows shown: a filter that hides a site also takes its spend out of the
  // sum.
  return {
    rows,
    total: rows.length,
    totalMtdSpendMicros: sumOf(rows, (row) => row.mtd_spend_micros),
  };
}

/**
 * The client group has to match exactly, while tag and search ignore case and outer spaces. A
 * missing or blank search becomes '', which every text includes, so it hides no site. Name, domain
 * and slug are searched one by one: a search can't match across two of them.
 */
function isWanted(site: SiteRow, { clientGroup, tag, search }: Filter): boolean {
  const plain = (text = '') => text.trim().toLowerCase();
  return (
    (!clientGroup || site.client_group === clientGroup) &&
    (!tag || siteTags(site).some((own) => plain(own) === plain(tag))) &&
    [site.name, site.domain, site.slug].some((text) => plain(text).includes(plain(search)))
  );
}

/**
 * Expects one row for a site. Of several, the last would win.
 */
function bySite<Row extends { site_uid: string }>(rows: Row[]): Map<string, Row> {
  return new Map(rows.map((row) => [row.site_uid, row]));
}
