/*
 * Builds the portfolio list by joining two daemon answers on the site uid: rows with figures, and
 * site records with tags and linked services. The filters go with the request for rows alone.
 */
import type { PortfolioRow } from '#shared/daemon-registry/outputs/portfolio.ts';
import type { SiteRecord } from '#shared/daemon-registry/outputs/sites.ts';
import { linkedGa4PropertyId } from '#shared/google-properties.ts';
import { siteTags } from '#shared/site-tags.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';

export function portfolioHandlers(daemon: Daemon) {
  return {
    'portfolio.list': async ({ group, tag, search }) => {
      // Neither call needs the other's answer, so they run together. If one fails, the whole list
      // fails.
      const [portfolio, { sites }] = await Promise.all([
        daemon.call('portfolio.list', {
          ...(group !== 'all' && { clientGroup: group }),
          ...(tag && { tag }),
          ...(search && { search }),
        }),
        daemon.call('sites.list', {}),
      ]);
      const siteOf = new Map(sites.map((site) => [site.site_uid, site]));
      // A row without a site record stays in the list, with no tags and its flags false. The
      // available tags come from the unfiltered sites, so choosing one tag doesn't remove the
      // others from the choice.
      return {
        rows: portfolio.rows.map((row) => toPortfolioRow(row, siteOf.get(row.site_uid))),
        availableTags: [...new Set(sites.flatMap(siteTags))].sort(),
      };
    },
  } satisfies Partial<AppHandlers>;
}

function toPortfolioRow(row: PortfolioRow, site: SiteRecord | undefined) {
  // Source and wording are picked as a pair, so the note can't call raw events verified.
  const [source, enquiries] = row.has_lead_receipts
    ? ['gsc.db + lead_receipts + dfs.db', 'first-party verified enquiries']
    : ['gsc.db + ga4 + dfs.db', 'unverified raw GA4 events'];
  return {
    ...row,
    tags: site ? siteTags(site) : [],
    has_gbp: Boolean(site?.has_gbp),
    has_local_grid: Boolean(site?.has_local_grid),
    has_ga4: linkedGa4PropertyId(site?.ga4_property_id ?? null) !== '',
    provenance: {
      source,
      observedAt: row.last_run_at,
      paidMicros: row.mtd_spend_micros,
      note: `28d Search Console property clicks, ${enquiries}, integer micro-dollar MTD spend`,
    },
  };
}
