import { siteOpportunities } from '#daemon/insight/opportunities/site-opportunities.ts';
import { collectedSite } from '#test/judgements/collected-site.ts';
import type { MadeUpSite, SharedSearch } from '#test/judgements/made-up-site.ts';
import { type Benchmark, median } from './support/benchmark.ts';
import { openForJudging } from './support/judged-sites.ts';

const NAMES = [
  'Tidewell Plumbing',
  'Salt & Pepper Electrical',
  "O'Marlow's Dental",
  'Wattle-Bank Physio',
  'J. Fenwick + Co Café',
];
const CLICKS = [3, 10, 30, 60];
/** Of some only the searches in their own country are counted, which is how sites are added in the window. */
const SHARES_AT_HOME = [undefined, 0.7, 0.9];
const DAYS = { first: '2026-08-05', last: '2026-10-27' };
/** How many choose the first place, of those who don't search for the business itself. */
const RATE_OF_FIRST = 0.3;

export default {
  name: 'Advise to choose one page, and estimate what better places bring',
  aim: 'at most 5 of 100 searches that need no choice, and an upper end at most a fifth too high',
  async measure() {
    using opened = await openForJudging();
    const { stores, read } = opened;
    const kinds = SHARES_AT_HOME.flatMap((shareAtHome) => CLICKS.map((clicks) => ({ shareAtHome, clicks })));
    const sites = NAMES.flatMap((name, number) =>
      kinds.map(({ shareAtHome, clicks }) => {
        const shared = searchesOf(name, clicks);
        const pages = { '/': 0.4, '/drains/': 0.3, '/guides/': 0.3 };
        const slug = `chosen-${number}-${clicks}-${shareAtHome ?? 'all'}`;
        const site: MadeUpSite = { slug, kind: 'trade', clicks, pages, shared };
        const siteUid = collectedSite(stores, site, {
          ...DAYS,
          ...(shareAtHome && { shareAtHome }),
          site: { name },
        });
        const now = new Date('2026-10-30T12:00:00Z');
        const { cannibalisation, quickWins } = siteOpportunities(read, { siteUid, now });
        const told = cannibalisation.map(({ query }) => query);
        return {
          wrong: told.filter((query) => query !== 'leaking tap').length,
          isFound: told.includes('leaking tap'),
          // Where nobody has the first place yet, a usual rate is all there is.
          tooHigh: quickWins
            .filter(
              ({ segment, estimatedAdditionalClicks: { basis } }) =>
                segment !== 'brand' && basis !== 'default_conservative_curve',
            )
            .map(
              (win) => win.estimatedAdditionalClicks.high / (win.impressions * RATE_OF_FIRST - win.clicks),
            ),
        };
      }),
    );
    const wrong = sites.reduce((sum, site) => sum + site.wrong, 0) / (4 * sites.length);
    const found = sites.filter(({ isFound }) => isFound).length / sites.length;
    const ends = sites.flatMap(({ tooHigh }) => tooHigh);
    const end = ends.length > 0 ? median(ends) : 1;
    return {
      figure: `${Math.round(100 * wrong)} of 100, an upper end of ${Math.round(100 * end)}%`,
      comparison: `${Math.round(100 * found)} of 100 that do need one`,
      met: wrong <= 0.05 && end <= 1.2,
    };
  },
} satisfies Benchmark;

/**
 * Its own name, services with a guide that is always or sometimes below them, a page that moved, and two pages that Google
 * can't decide between.
 */
function searchesOf(name: string, clicks: number): SharedSearch[] {
  const times = 2 * clicks;
  return [
    {
      query: name.toLowerCase(),
      paths: ['/', '/contact/'],
      shown: 'in turn',
      times,
      position: 1,
      rate: 0.7,
    },
    {
      query: 'blocked drain',
      paths: ['/drains/', '/guides/drains/'],
      shown: 'together',
      times,
      position: 1,
      rate: RATE_OF_FIRST,
    },
    {
      query: 'gas fitter',
      paths: ['/gas/', '/guides/gas/'],
      shown: 'together',
      joins: 0.45,
      times,
      position: 1,
      rate: RATE_OF_FIRST,
    },
    {
      query: 'hot water',
      paths: ['/old/', '/hot-water/'],
      shown: { movedOn: '2026-10-13' },
      times,
      position: 5,
      rate: 0.06,
    },
    {
      query: 'leaking tap',
      paths: ['/taps/', '/guides/taps/'],
      shown: 'in turn',
      times,
      position: 6,
      rate: 0.05,
    },
  ];
}
