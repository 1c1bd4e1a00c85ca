import { verdictCard } from '#daemon/releases/verdict-card.ts';
import { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { collectedSite } from '#test/judgements/collected-site.ts';
import { type MadeUpSite, weekly } from '#test/judgements/made-up-site.ts';
import { type Benchmark, benchFolder } from './support/benchmark.ts';

const PAGES = { '/': 0.35, '/blocked-drains/': 0.2, '/hot-water/': 0.15, '/gas-fitting/': 0.12 };
const MORE_PAGES = { '/leaks/': 0.08, '/about/': 0.05, '/contact/': 0.05 };
const CLICKS = [1, 3, 10, 30, 60];

export default {
  name: 'Judge a year of weekly releases that did nothing',
  aim: 'at most 5 of 100 are called worked or regressed',
  async measure() {
    using folder = benchFolder();
    const stores = await WorkspaceManager.open({ dataDir: folder.path });
    const calls = CLICKS.flatMap((clicks) =>
      (['trade', 'office'] as const).flatMap((kind) => {
        const site: MadeUpSite = {
          slug: `idle-${kind}-${clicks}`,
          kind,
          clicks,
          pages: { ...PAGES, ...MORE_PAGES },
        };
        const siteUid = collectedSite(stores, site, { first: '2024-10-01', last: '2026-11-30' });
        return weekly('2025-10-15', 52).map((date) => {
          const release = createRelease(stores.workspace, {
            siteUid,
            releaseDate: date,
            label: 'Nothing that matters',
            affectedPrefixes: ['/blocked-drains/', '/hot-water/'],
          });
          const card = verdictCard(stores.gsc, getSite(stores.workspace, siteUid)!, release)!;
          return { clicks, kind, date, verdict: card.verdict };
        });
      }),
    );
    stores.close();
    const isFalse = ({ verdict }: (typeof calls)[number]) => verdict === 'worked' || verdict === 'regressed';
    const share = (group: typeof calls) => Math.round((100 * group.filter(isFalse).length) / group.length);
    const byClicks = CLICKS.map(
      (clicks) => `${share(calls.filter((call) => call.clicks === clicks))} at ${clicks}`,
    );
    const christmas = calls.filter(({ date }) => date >= '2025-12-01' && date <= '2026-01-31');
    return {
      figure: `${share(calls)} of 100, ${share(christmas)} around Christmas`,
      comparison: `by clicks a day: ${byClicks.join(', ')}`,
      met: share(calls) <= 5,
    };
  },
} satisfies Benchmark;
