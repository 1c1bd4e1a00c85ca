import { type JudgedSite, judgedSite } from '#daemon/releases/judged-site.ts';
import { verdictCard } from '#daemon/releases/verdict-card.ts';
import { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { addDays } from '#shared/calendar-day.ts';
import { type Collected, collectedSite } from '#test/judgements/collected-site.ts';
import { type MadeUpSite, weekly } from '#test/judgements/made-up-site.ts';
import { type Benchmark, benchFolder } from './support/benchmark.ts';

const PAGES = {
  '/': 0.35,
  '/blocked-drains/': 0.2,
  '/hot-water/': 0.15,
  '/gas-fitting/': 0.12,
  '/leaks/': 0.08,
  '/about/': 0.05,
  '/contact/': 0.05,
};
const CLICKS = [1, 3, 10, 30, 60];
const [FIRST, LAST] = ['2024-10-01', '2026-12-31'];
/** How many final days there are after a release when somebody looks at it. */
const LOOKS = [7, 10, 13, 14, 18, 21, 25, 28];

interface Situation {
  site?: Partial<MadeUpSite>;
  collected?: Partial<Collected>;
  /** What the release names. */
  pages?: string[];
  /** The days before a release that are known. */
  history?: number;
  /** How many of the last days have no pages yet. */
  unlisted?: number;
}

const SITUATIONS: Record<string, Situation> = {
  'two pages': {},
  'one busy page': {
    site: { pages: { '/': 0.85, '/hot-water/': 0.1, '/about/': 0.05 } },
    pages: ['/hot-water/'],
  },
  'the busy page': { site: { pages: { '/drains/': 0.9, '/': 0.1 } }, pages: ['/drains/'] },
  'a country filter': { collected: { shareAtHome: 0.7 } },
  'a shared property': { collected: { neighbours: [neighbour('grown', 3)] } },
  'a first year': { history: 60 },
  'pages not listed yet': { unlisted: 3 },
  'restless ranks': { site: { restless: 2 } },
  'the whole site': { pages: [] },
  'the whole site beside a neighbour that grows': {
    pages: [],
    collected: { neighbours: [neighbour('growing', 20)] },
  },
};

export default {
  name: 'Judge a year of weekly releases that did nothing, in each situation and at each look',
  aim: 'at most 5 of 100 are ever called worked or regressed, also around Christmas and before Easter',
  async measure() {
    using folder = benchFolder();
    const stores = await WorkspaceManager.open({ dataDir: folder.path });
    const calls = Object.entries(SITUATIONS).flatMap(([situation, { site: more, collected, ...release }]) =>
      CLICKS.flatMap((clicks) =>
        (['trade', 'office'] as const).flatMap((kind) => {
          const slug = `${situation.replaceAll(' ', '-')}-${kind}-${clicks}`;
          const site: MadeUpSite = { slug, kind, clicks, pages: PAGES, ...more };
          const siteUid = collectedSite(stores, site, { first: FIRST, last: LAST, ...collected });
          const judged = judgedSite(stores, getSite(stores.workspace, siteUid)!);
          return weekly('2025-10-15', 57).map((date) => ({
            situation,
            date,
            isFalse: isEverCalled(stores, judged, date, release),
          }));
        }),
      ),
    );
    stores.close();
    const share = (group: typeof calls) =>
      Math.round((1000 * group.filter(({ isFalse }) => isFalse).length) / group.length) / 10;
    const between = (first: string, last: string) =>
      share(calls.filter(({ date }) => date >= first && date <= last));
    const shares = Object.keys(SITUATIONS).map(
      (name) => [name, share(calls.filter(({ situation }) => situation === name))] as const,
    );
    return {
      figure: `${share(calls)} of 100, ${between('2025-12-01', '2025-12-23')} before Christmas, ${between('2025-12-24', '2026-01-20')} after it, ${between('2026-03-10', '2026-04-05')} before Easter`,
      comparison: shares.map(([name, found]) => `${name}: ${found}`).join(', '),
      met: shares.every(([, found]) => found <= 5),
    };
  },
} satisfies Benchmark;

function neighbour(slug: string, growth: number): MadeUpSite {
  return { slug, kind: 'office', clicks: 30, growth, pages: { '/': 1 } };
}

function isEverCalled(
  stores: WorkspaceManager,
  judged: JudgedSite,
  releaseDate: string,
  { pages = ['/blocked-drains/', '/hot-water/'], history = 1000, unlisted = 0 }: Situation,
): boolean {
  const release = createRelease(stores.workspace, {
    siteUid: judged.site.site_uid,
    releaseDate,
    label: 'Nothing that matters',
    affectedPrefixes: pages,
  });
  return LOOKS.some((days) => {
    const through = addDays(releaseDate, days);
    const known = knownThen(judged, addDays(releaseDate, -history), through, addDays(through, -unlisted));
    const { verdict } = verdictCard(known, release)!;
    return verdict === 'worked' || verdict === 'regressed';
  });
}

/** The site as it was known on an earlier day. */
function knownThen(judged: JudgedSite, first: string, through: string, listed: string): JudgedSite {
  const { property, days } = judged;
  const isKnown = ({ date }: { date: string }) => date >= first && date <= listed;
  return {
    ...judged,
    property: { ...property!, dataThrough: through },
    days: {
      touchedBy: (...asked) => days!.touchedBy(...asked).filter(isKnown),
      besides: (...asked) => days!.besides(...asked).filter(isKnown),
    },
  };
}
