import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import type { SiteHealth } from '#shared/daemon-registry/outputs/site-health.ts';
import type { SiteHealthState } from '#shared/inbox/inbox-vocabulary.ts';
import type { PortfolioView } from './portfolio-view.ts';
import { sortPortfolio } from './sort-portfolio.ts';

/** The health of sites, by their uid */
export type HealthByUid = ReadonlyMap<string, SiteHealth>;
export type HealthCounts = Record<SiteHealthState, number>;

export interface PortfolioSelection {
  /** Sites in the chosen group, also those that the other filters hide */
  groupCount: number;
  /** Sites in each state, whichever of them is chosen */
  counts: HealthCounts;
  rows: readonly PortfolioRow[];
}

/** The sites that the owner wants to see, in the order asked for. */
export function selectPortfolio(
  all: readonly PortfolioRow[],
  view: PortfolioView,
  health: HealthByUid,
): PortfolioSelection {
  const search = plain(view.search);
  const tag = plain(view.tag);
  const group = all.filter((row) => view.group === 'all' || row.client_group === view.group);
  const found = group.filter(
    (row) =>
      (!tag || row.tags.some((own) => own.toLowerCase() === tag)) &&
      (!search || [row.name, row.domain, row.slug].some((text) => text.toLowerCase().includes(search))),
  );
  const counts: HealthCounts = { ok: 0, stopped: 0, attention: 0, unknown: 0 };
  const stateOf = ({ site_uid }: PortfolioRow) => health.get(site_uid)?.state ?? 'unknown';
  for (const row of found) counts[stateOf(row)] += 1;
  const rows = found.filter((row) => view.health === 'all' || stateOf(row) === view.health);
  return { groupCount: group.length, counts, rows: sortPortfolio(rows, view.sort) };
}

function plain(text: string): string {
  return text.trim().toLowerCase();
}
