/*
 * Judges releases on made-up sites where something else happened as well, such as a storm, a
 * season or searches that moved between pages. Each situation names the verdict to count and how
 * often it may or must occur. For each level of clicks, sites are generated and collected, a judge
 * is made for each site, and its verdicts become a share of 100. The shares are averaged over the
 * levels and held against the limits, and one situation outside its limits fails the benchmark.
 */
import { addSiteFetch } from '#engine/storage/workspace/site-fetches.ts';
import { addDays } from '#shared/calendar-day.ts';
import { sum } from '#shared/sum.ts';
import { addressOf, type Collected, collectedSite } from '#test/judgements/collected-site.ts';
import { type MadeUpSite, type SharedSearch, weekly } from '#test/judgements/made-up-site.ts';
import { type MadeUpRelease, type Rush, releaseJudge } from '#test/judgements/release-on-day.ts';
import type { Benchmark } from './support/benchmark.ts';
import { ofHundred, openForJudging } from './support/judged-sites.ts';

/** Another one makes up other sites: `DRUMEL_BENCH_SEED=autumn npm run bench judge-disturbed-releases`. */
const SEED = process.env.DRUMEL_BENCH_SEED ?? '';
const PERIOD = { first: '2024-10-01', last: '2026-12-31' };
const CLICKS = [10, 30];
const SITES = 12;
const DATES = weekly('2025-10-15', 50);
const [NEW, OLD] = ['/plumber-newtown/', '/services/'];
/** What part of the searches each is. The last are rare ones, whose words Google keeps to itself. */
const SEARCHES = [
  ['plumber newtown', 0.3],
  ['emergency plumber newtown', 0.2],
  ['newtown plumbing', 0.1],
  [null, 0.4],
] as const;
const ABROAD = { shareAtHome: 0.9 };
const AIR = '/air-conditioning/';

type Verdict = ReturnType<ReturnType<typeof releaseJudge>>;

interface Situation {
  /**
   * The verdict that is counted; `any` counts both of them.
   */
  call: 'worked' | 'regressed' | 'any';
  /** How many of 100 may be called so, or have to be. */
  most?: number;
  /**
   * Where `most` or `least` is absent, 100 or 0 takes its place, so that side sets no limit.
   */
  least?: number;
  pages: MadeUpRelease['pages'];
  /** The site, on which a page that the release may be about has so many clicks a day. */
  site: (clicks: number, date: string) => Pick<MadeUpSite, 'pages'> & Partial<MadeUpSite>;
  collected?: Partial<Collected>;
  /** Days from which it is looked at, one for each site where absent. */
  dates?: readonly string[];
  rush?: Rush;
  finalDays?: number;
  /** A page that leads to another one from the release on. */
  moved?: readonly [from: string, to: string];
}

const usual: Situation['site'] = () => ({ pages: { '/drains/': 0.35, '/': 0.45, '/about/': 0.2 } });
/**
 * Builds a site on which two pages share the same searches, which pass from the first path to the
 * second on the day of the release. The site as a whole gains nothing by it.
 */
const moving =
  (from: string, to: string): Situation['site'] =>
  (clicks, date) => ({
    pages: { '/': 0.5, [OLD]: 0.3, '/about/': 0.2 },
    shared: SEARCHES.map(([query, share]): SharedSearch => {
      // Four times the clicks at a rate of 0.25 give the wanted clicks again: with 10 clicks and a
      // share of 0.3 there are 12 searches and 3 clicks. The shares add up to 1, so the four
      // searches together bring all 10.
      const times = 4 * share * clicks;
      return { query, paths: [from, to], shown: { movedOn: date }, times, position: 4, rate: 0.25 };
    }),
  });
const air: Situation['site'] = () => ({
  pages: { [AIR]: 0.35, '/': 0.45, '/about/': 0.2 },
  seasons: { [AIR]: { peak: '01-10', times: 3 } },
});
/**
 * `verdictsOf` recognises this list of dates by identity and then makes 3 sites instead of 12. A
 * copy with the same dates would not be recognised.
 */
const drains = { pages: ['/drains/'], site: usual, dates: DATES } as const;

const SITUATIONS: Record<string, Situation> = {
  'a new page with the searches of the home page': {
    call: 'worked',
    most: 8,
    pages: [NEW],
    site: moving('/', NEW),
  },
  'the old page of two': { call: 'regressed', most: 6, pages: [OLD], site: moving(OLD, NEW) },
  'the new page of two': { call: 'worked', most: 6, pages: [NEW], site: moving(OLD, NEW) },
  'a new page with searches of its own': {
    call: 'worked',
    least: 90,
    pages: [NEW],
    // The page has no clicks and is not shown until the release, so what it gets afterwards is a
    // true gain that has to be found.
    site: (clicks, date) => ({
      pages: { [NEW]: 0.35, '/': 0.45, '/about/': 0.2 },
      changes: [{ from: '2024-01-01', to: date, pages: [NEW], times: 0, shown: 0 }],
      clicks: clicks / 0.35,
    }),
  },
  'people abroad': {
    call: 'worked',
    most: 8,
    pages: ['/drains/'],
    site: (_, date) => ({
      ...usual(0, date),
      changes: [{ from: date, pages: ['/drains/'], times: 1, abroad: 0.8 }],
    }),
    collected: ABROAD,
  },
  'a storm after it': { ...drains, call: 'worked', most: 10, rush: { from: 2, days: 3, times: 4 } },
  'a storm before it': { ...drains, call: 'regressed', most: 10, rush: { from: -5, days: 3, times: 4 } },
  'a storm after a change of the whole site': {
    ...drains,
    call: 'worked',
    most: 10,
    pages: [],
    rush: { from: 2, days: 3, times: 4, isEverywhere: true },
  },
  'a newspaper for two days': { ...drains, call: 'worked', most: 5, rush: { from: 4, days: 2, times: 10 } },
  'air conditioning in October': {
    call: 'any',
    most: 10,
    pages: [AIR],
    site: air,
    dates: ['2025-10-21', '2026-10-03', '2026-10-08', '2026-10-13', '2026-10-20', '2026-10-26'],
  },
  'a new page that is found after two months': {
    call: 'worked',
    least: 90,
    pages: [NEW],
    finalDays: 84,
    // The page stays empty until 58 days after the release, which is why 84 final days are needed
    // here. At least 30 clicks for the site keep its share of 0.05 from vanishing: 10 clicks give
    // 28.6, raised to 30, and thus 1.5 a day for the page.
    site: (clicks, date) => ({
      pages: { [NEW]: 0.05, '/': 0.75, '/about/': 0.2 },
      changes: [{ from: '2024-01-01', to: addDays(date, 58), pages: [NEW], times: 0, shown: 0 }],
      clicks: Math.max(30, clicks / 0.35),
    }),
  },
  'a new address, judged by the old one': {
    call: 'any',
    most: 8,
    pages: [OLD],
    site: moving(OLD, NEW),
    moved: [OLD, NEW],
  },
};

export default {
  name: 'Look at releases beside which something else happened',
  aim: 'at most 5 to 10 of 100 are called worked or regressed for it, and true gains are found',
  async measure() {
    using opened = await openForJudging();
    const { stores } = opened;
    // Makes the sites of one situation at one level of clicks and returns all their verdicts in
    // one list. The fields not taken out by name, such as `pages` and `rush`, go on to the judge
    // as part of the release.
    const verdictsOf = (
      name: string,
      { site, collected, dates, moved, finalDays = 28, ...made }: Situation,
      clicks: number,
    ) =>
      // Where the same site serves many releases, a few sites are enough.
      weekly('2025-10-15', dates === DATES ? 3 : SITES).flatMap((_, at) => {
        // Spreads the releases over the year instead of taking neighbouring weeks: the first sites
        // get dates 5, 24, 43 and 12. As 19 and 50 have no common divisor, no date repeats among
        // the 12 sites.
        const date = DATES[(at * 19 + 5) % DATES.length]!;
        // The end is kept when the name is too long, since the clicks and the number there tell
        // the sites of a situation apart.
        const slug = `${SEED}${name.toLowerCase().replaceAll(/[ ,]+/g, '-')}-${clicks}-${at}`.slice(-60);
        const kind = at % 2 === 0 ? 'trade' : 'office';
        // A page with a share of 0.35 gets the wanted clicks: 10 / 0.35 is 28.6 for the site, and
        // 0.35 of that is 10. What the situation returns comes last and may replace any of these
        // values.
        const madeUp = { slug, kind, clicks: clicks / 0.35, ...site(clicks, date) } as const;
        const siteUid = collectedSite(stores, madeUp, { ...PERIOD, ...collected });
        if (moved) {
          const [url, finalUrl] = moved.map((path) => addressOf(madeUp) + path) as [string, string];
          const fetchedAt = `${addDays(date, 3)}T00:00:00Z`;
          addSiteFetch(stores.workspace, {
            siteUid,
            target: 'url',
            url,
            finalUrl,
            httpStatus: 200,
            fetchedAt,
          });
        }
        const verdictOn = releaseJudge(stores, siteUid);
        return (dates ?? [date]).map((day) => verdictOn({ date: day, ...made }, finalDays));
      });
    const found = Object.entries(SITUATIONS).map(([name, situation]) => {
      const { call, most = 100, least = 0 } = situation;
      const isCalled = (verdict: Verdict) =>
        call === 'any' ? verdict === 'worked' || verdict === 'regressed' : verdict === call;
      const shares = CLICKS.map((clicks) => ofHundred(verdictsOf(name, situation, clicks), isCalled));
      // The limits apply to the average of both levels, before rounding: shares of 6 and 12 give 9
      // and pass a limit of 10.
      const share = sum(shares) / shares.length;
      return { name, shares: shares.map(Math.round), isMet: share <= most && share >= least };
    });
    const missed = found.filter(({ isMet }) => !isMet).map(({ name }) => name);
    return {
      figure: missed.length === 0 ? 'all as they should be' : `not for ${missed.join(', ')}`,
      comparison: found.map(({ name, shares }) => `${shares.join(' and ')} for ${name}`).join(', '),
      met: missed.length === 0,
    };
  },
} satisfies Benchmark;
