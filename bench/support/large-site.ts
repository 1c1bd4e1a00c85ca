import { classifyQueries } from '#daemon/sites/classify-queries.ts';
import { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { replaceDayBundle } from '#engine/storage/warehouse/day-bundle.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { saveRulesetInForce } from '#engine/storage/workspace/sites.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';
import { MadeUpFigures, pageUrl, queryText } from './made-up-figures.ts';
import { runService } from './running-service.ts';

const PROPERTY = 'sc-domain:example.com.au';
const PAGES = 400;

export const ROWS_A_DAY = 5000;

export interface LargeSite {
  siteUid: string;
  /** The last of its 16 months */
  latest: string;
}

/** Adds a site with 16 months of searches. */
export async function addLargeSite(dataDir: string): Promise<LargeSite> {
  const siteUid = await addSite(dataDir);
  const latest = addDays(pacificDateOf(new Date()), -3);
  const stores = await WorkspaceManager.open({ dataDir });
  addSearches(stores.gsc, siteUid, latest);
  const rules = classifyQueries({ dataDir, gsc: stores.gsc, workspace: stores.workspace }, siteUid);
  saveRulesetInForce(stores.workspace, siteUid, rules!);
  stores.close();
  return { siteUid, latest };
}

async function addSite(dataDir: string): Promise<string> {
  await using service = await runService(dataDir);
  const { site } = await service.client.call('sites.create', {
    slug: 'example',
    name: 'Example Plumbing',
    domain: 'example.com.au',
    url: 'https://www.example.com.au',
    gscProperty: PROPERTY,
  });
  return site.site_uid;
}

function addSearches(store: GscStore, siteUid: string, latest: string): void {
  const figures = new MadeUpFigures();
  const total = { clicks: 500, impressions: 90_000, position: 9 };
  activateSource(store, siteUid, PROPERTY);
  joinWrites(store.db, () => {
    for (const date of datesBetween(addDays(latest, -490), latest)) {
      const rows = figures.distinct(ROWS_A_DAY, 12_000 * PAGES).map((pair) => ({
        query: queryText(Math.floor(pair / PAGES)),
        page: pageUrl(pair % PAGES),
        ...figures.metrics(),
      }));
      const by = (key: 'query' | 'page') => [...new Map(rows.map((row) => [row[key], row])).values()];
      replaceDayBundle(store, {
        siteUid,
        date,
        dataState: 'final',
        propertyAnchor: { filterScope: 'unfiltered', row: total },
        pageAnchor: { row: total },
        queries: { filterScope: 'unfiltered', rows: by('query') },
        pages: { rows: by('page') },
        queryPages: { rows },
      });
    }
  });
}
