/*
 * Judges weekly releases that changed nothing, on made-up sites of ten situations, five levels of
 * clicks and two kinds. Each release is looked at again as more days become final, and it counts
 * as called if a single look says worked or regressed. The share of called releases is then taken
 * for each situation, and each has to stay within 5 of 100 by itself.
 */
import { type Collected, collectedSite } from '#test/judgements/collected-site.ts';
import { type MadeUpSite, weekly } from '#test/judgements/made-up-site.ts';
import { type MadeUpRelease, releaseJudge } from '#test/judgements/release-on-day.ts';
import type { Benchmark } from './support/benchmark.ts';
import { ofHundred, openForJudging, PAGES } from './support/judged-sites.ts';

const CLICKS = [1, 3, 10, 30, 60];
const [FIRST, LAST] = ['2024-10-01', '2026-12-31'];
/** How many days are final when somebody looks: some within a week, and each one at which the periods can grow. */
const LOOKS = [7, 10, 13, 14, 18, 21, 25, 28];

/**
 * What a situation leaves out is filled in where the site and the release are put together. An
 * empty situation is thus the plain case, and an empty list of `pages` replaces the two default
 * pages.
 */
interface Situation extends Partial<MadeUpRelease> {
  site?: Partial<MadeUpSite>;
  collected?: Partial<Collected>;
}

const SITUATIONS: Record<string, Situation> = {
  'two pages': {},
  'a page beside a busy one': {
    site: { pages: { '/': 0.85, '/hot-water/': 0.1, '/about/': 0.05 } },
    pages: ['/hot-water/'],
  },
  'the one busy page': { site: { pages: { '/drains/': 0.9, '/': 0.1 } }, pages: ['/drains/'] },
  'a country filter': { collected: { shareAtHome: 0.7 } },
  'a shared property': { collected: { neighbours: [neighbour('grown', 3)] } },
  'the first year': { history: 60 },
  'pages listed late': { unlisted: 3 },
  'restless ranks': { site: { restless: 2 } },
  'the whole site': { pages: [] },
  'the whole site beside a growing one': {
    pages: [],
    collected: { neighbours: [neighbour('growing', 20)] },
  },
};

export default {
  name: 'Look at a year of weekly releases that did nothing, day after day',
  aim: 'in each situation, at most 5 of 100 are ever called worked or regressed',
  async measure() {
    using opened = await openForJudging();
    const { stores } = opened;
    const judged = Object.entries(SITUATIONS).flatMap(([situation, { site: more, collected, ...release }]) =>
      CLICKS.flatMap((clicks) =>
        (['trade', 'office'] as const).flatMap((kind) => {
          const slug = `${situation.replaceAll(' ', '-')}-${kind}-${clicks}`;
          const site: MadeUpSite = { slug, kind, clicks, pages: PAGES, ...more };
          // One judge serves all releases of a site, so the site is generated and collected once
          // for its 57 dates.
          const verdictOn = releaseJudge(
            stores,
            collectedSite(stores, site, { first: FIRST, last: LAST, ...collected }),
          );
          return weekly('2025-10-15', 57).map((date) => {
            const made = { date, pages: ['/blocked-drains/', '/hot-water/'], ...release };
            const verdicts = LOOKS.map((days) => verdictOn(made, days));
            // Eight looks give a false alarm eight chances, and one is enough to count the
            // release. Four quiet looks and one `worked` make it called, just as eight times
            // `worked` would.
            const isCalled = verdicts.some((verdict) => verdict === 'worked' || verdict === 'regressed');
            return { situation, date, isCalled };
          });
        }),
      ),
    );
    // Keeps one decimal, and the aim is checked on that figure: 5.04 becomes 5 and passes, 5.06
    // becomes 5.1 and does not.
    const share = (group: typeof judged) => Number(ofHundred(group, ({ isCalled }) => isCalled).toFixed(1));
    // Dates written as year, month and day sort as text in the order of the calendar, so plain
    // comparison works. Both ends are included.
    const between = (first: string, last: string) =>
      share(judged.filter(({ date }) => date >= first && date <= last));
    const shares = Object.keys(SITUATIONS).map(
      (name) => [name, share(judged.filter(({ situation }) => situation === name))] as const,
    );
    // The seasons mix all situations and are only reported; they do not decide whether the aim is
    // met.
    const seasons = [
      `${between('2025-12-01', '2025-12-23')} before Christmas`,
      `${between('2025-12-24', '2026-01-20')} after it`,
      `${between('2026-03-10', '2026-04-05')} before Easter`,
    ];
    return {
      figure: `${share(judged)} of 100, ${seasons.join(', ')}`,
      comparison: shares.map(([name, found]) => `${found} for ${name}`).join(', '),
      met: shares.every(([, found]) => found <= 5),
    };
  },
} satisfies Benchmark;

/**
 * This has to stay a function declaration: `SITUATIONS` calls it while the module is still
 * loading, before this line is reached.
 */
function neighbour(slug: string, growth: number): MadeUpSite {
  return { slug, kind: 'office', clicks: 30, growth, pages: { '/': 1 } };
}
