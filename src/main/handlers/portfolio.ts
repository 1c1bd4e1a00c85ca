import { PRODUCT_NAME } from '#shared/brand.ts';
import type { PortfolioRow } from '#shared/daemon-registry/outputs/portfolio.ts';
import type { SiteRecord } from '#shared/daemon-registry/outputs/sites.ts';
import { siteTags } from '#shared/site-tags.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';

const TRIAGE_NOTE = `Derived from live ${PRODUCT_NAME} workspace views`;

export function portfolioHandlers(daemon: Daemon) {
  return {
    'triage.list': async ({ severity, kind }) => {
      const { items, counts } = await daemon.call('triage.list', {});
      const isWanted = (item: (typeof items)[number]) =>
        (severity === 'all' || item.severity === severity) && (!kind || kind === 'all' || item.kind === kind);
      return {
        items: items.filter(isWanted).map((item) => ({
          ...item,
          provenance: { source: 'v_triage_inbox', observedAt: item.due_date, note: TRIAGE_NOTE },
        })),
        counts,
      };
    },
    'portfolio.list': async ({ group, tag, search }) => {
      const [portfolio, { sites }] = await Promise.all([
        daemon.call('portfolio.list', {
          ...(group !== 'all' && { clientGroup: group }),
          ...(tag && { tag }),
          ...(search && { search }),
        }),
        daemon.call('sites.list', {}),
      ]);
      const siteOf = new Map(sites.map((site) => [site.site_uid, site]));
      return {
        rows: portfolio.rows.map((row) => toPortfolioRow(row, siteOf.get(row.site_uid))),
        availableTags: [...new Set(sites.flatMap(siteTags))].sort(),
      };
    },
  } satisfies Partial<AppHandlers>;
}

function toPortfolioRow(row: PortfolioRow, site: SiteRecord | undefined) {
  const [source, enquiries] = row.has_lead_receipts
    ? ['gsc.db + lead_receipts + dfs.db', 'first-party verified enquiries']
    : ['gsc.db + ga4 + dfs.db', 'unverified raw GA4 events'];
  return {
    ...row,
    tags: site ? siteTags(site) : [],
    has_gbp: Boolean(site?.has_gbp),
    has_local_grid: Boolean(site?.has_local_grid),
    provenance: {
      source,
      observedAt: row.last_run_at,
      paidMicros: row.mtd_spend_micros,
      note: `28d Search Console property clicks, ${enquiries}, integer micro-dollar MTD spend`,
    },
  };
}
