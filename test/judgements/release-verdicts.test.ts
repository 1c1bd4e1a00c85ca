/*
 * Checks the verdicts that releases get by collecting made-up sites into a fresh workspace and
 * judging releases against the clicks found there. The earlier tests go through releaseJudge,
 * which shows the judge the days up to a chosen number after the release and can scale clicks
 * itself. The last table calls judgedSite and verdictCard directly, because it also compares click
 * counts and needs stored redirects. In each test the site has to be collected before it is
 * judged.
 */
import { expect, test } from 'vitest';
import { siteExperiments } from '#daemon/insight/experiments/site-experiments.ts';
import { judgedSite } from '#daemon/releases/judged-site.ts';
import { verdictCard } from '#daemon/releases/verdict-card.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { addSiteFetch } from '#engine/storage/workspace/site-fetches.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { upsertSite } from '#engine/storage/workspace/upsert-site.ts';
import { openWorkspace } from '../support/open-workspace.ts';
import { addressOf, type Collected, collectedSite } from './collected-site.ts';
import { type MadeUpSite, type SharedSearch, weekly } from './made-up-site.ts';
import { releaseJudge } from './release-on-day.ts';

/**
 * The parts of its pages add up to 1. Cases below spread their own fields over this object, so a
 * case with pages replaces the whole list and has to name the home page again.
 */
const PLUMBER: MadeUpSite = {
  slug: 'plumber',
  kind: 'trade',
  clicks: 40,
  pages: { '/': 0.45, '/drains/': 0.35, '/about/': 0.2 },
};
const NEIGHBOUR: MadeUpSite = { slug: 'florist', kind: 'trade', clicks: 40, growth: 30, pages: { '/': 1 } };

test('from spring over Christmas to Easter, releases are judged by what they did', async () => {
  const stores = await openWorkspace();
  const period = { first: '2024-10-01', last: '2026-05-10' };
  // The judged site is read once here and serves all the releases below, so collecting has to come
  // first.
  const verdictOn = releaseJudge(
    stores,
    collectedSite(stores, PLUMBER, { ...period, neighbours: [NEIGHBOUR] }),
  );
  // The scaling happens in the judge and not in the collected site, so one collection serves both
  // runs. With times 1 the clicks stay untouched; with 1.7 the days after the release day gain
  // about 0.7 of their clicks, drawn from a seed of slug and dates, so that a run can be repeated.
  // The period has to reach 28 days past the last release.
  const releases = (pages: string[], times: number) =>
    weekly('2025-10-15', 26).map((date) => verdictOn({ date, pages, times }, 28));
  const calls = (verdicts: string[], call: string) => verdicts.filter((verdict) => verdict === call).length;
  for (const pages of [['/drains/'], []]) {
    const idle = releases(pages, 1);
    // Nothing changed here, so either call is a false alarm. Noise may cause two of them for each
    // scope, the page and the whole site.
    expect(calls(idle, 'worked') + calls(idle, 'regressed')).toBeLessThanOrEqual(2);
  }
  // Some of them go live when nobody searches for a plumber.
  const gains = releases(['/drains/'], 1.7);
  // A quiet season may hide a gain, so about half of the releases have to be recognised, but a
  // gain must not once be called a loss.
  expect(calls(gains, 'worked')).toBeGreaterThan(13);
  expect(calls(gains, 'regressed')).toBe(0);
});

test.each([
  ['alone in its property', []],
  ['beside another site', [NEIGHBOUR]],
])(
  'a site that was launched days before a release, %s, owes the release none of its clicks',
  async (_where, neighbours) => {
    const stores = await openWorkspace();
    // Without pages the change covers the whole site. Its last day counts too, so clicks begin on
    // 27 February, four days before the release on 3 March. The rise from nothing is then the
    // launch's and not the release's.
    const launched = { ...PLUMBER, changes: [{ from: '2025-01-01', to: '2026-02-26', times: 0, shown: 0 }] };
    const period = { first: '2025-01-01', last: '2026-04-10' };
    const verdictOn = releaseJudge(stores, collectedSite(stores, launched, { ...period, neighbours }));
    for (const pages of [['/drains/'], []]) {
      expect(verdictOn({ date: '2026-03-03', pages }, 28)).toBe('inconclusive');
    }
  },
);

test('a page that halved is told so while the other branch in its property grows by the same searches', async () => {
  const stores = await openWorkspace();
  const date = '2026-03-03';
  // The fall is in the collected data, so the judge gets no times. Of the site's 40, the 0.35 for
  // drains is halved, which leaves 33, while the branch goes from 40 to 80. The property as a
  // whole grows, and a verdict drawn from its total would miss the loss.
  const halved = { ...PLUMBER, changes: [{ from: date, pages: ['/drains/'], times: 0.5 }] };
  const branch: MadeUpSite = {
    slug: 'branch',
    kind: 'trade',
    clicks: 40,
    pages: { '/': 0.2, '/drains/': 0.8 },
    changes: [{ from: date, times: 2 }],
  };
  const siteUid = collectedSite(stores, halved, {
    first: '2025-12-01',
    last: '2026-04-10',
    neighbours: [branch],
  });
  expect(releaseJudge(stores, siteUid)({ date, pages: ['/drains/'] }, 28)).toBe('regressed');
});

test('a site without a click of its own is never judged by the site beside it', async () => {
  const stores = await openWorkspace();
  const date = '2026-03-03';
  // Growth is set back to 1 so that the threefold rise on the release day is what stands out
  // beside a site with no clicks.
  const growing = { ...NEIGHBOUR, growth: 1, changes: [{ from: date, times: 3 }] };
  const siteUid = collectedSite(
    stores,
    { ...PLUMBER, clicks: 0 },
    { first: '2025-01-01', last: '2026-04-10', neighbours: [growing] },
  );
  // This has to precede releaseJudge, which reads the judged site as soon as it is called.
  upsertSite(stores.workspace, { slug: growing.slug, name: growing.slug, url: addressOf(growing) });
  expect(releaseJudge(stores, siteUid)({ date, pages: [] }, 28)).toBe('inconclusive');
  // Its checkpoints count the same pages, and say so.
  const { selected } = siteExperiments(stores, { siteUid });
  // An array has to match in full here, so the neighbour's address among the prefixes would fail
  // the test.
  expect(selected).toMatchObject({ scope: 'unfiltered', prefixes: ['plumber.example'] });
  expect(selected!.checkpoints[0]).toMatchObject({
    state: 'ready',
    before: { clicks: 0 },
    after: { clicks: 0 },
  });
});

const [OLD, NEW] = ['/hot-water/', '/hot-water-repairs/'];
const DATE = '2026-03-03';
/** Searches that lead from one page to another from some day on. */
const moving = (paths: readonly [string, string], movedOn = DATE): SharedSearch[] =>
  ['hot water newtown', 'no hot water', null].map((query) => {
    // Clicks are searches times rate: 16 at 0.25 make 4 for each query and 12 for the three. The
    // null query stands for searches without a name.
    return { query, paths, shown: { movedOn }, times: 16, position: 4, rate: 0.25 };
  });
/**
 * The release day is still without clicks, so the page starts on 4 March. That agrees with the
 * judge, which counts a release's effect from the day after it.
 */
const begun = { from: '2025-01-01', to: DATE, pages: [NEW], times: 0, shown: 0 };
const found = { pages: { '/': 0.5, '/about/': 0.2, [NEW]: 0.3 } };

// Each row gives changes to the plumber, the logged page, the verdict and, if needed, more options
// for collecting. Clicks that merely move between pages of the site decide nothing, while searches
// that are new to it count as a gain. The season row has the same rise from 4 March 2025, 364 days
// before the release and so on the same weekday, which lets last year explain it.
test.each<[string, Partial<MadeUpSite>, string, string, Partial<Collected>?]>([
  ['takes the searches of the home page', { shared: moving(['/', NEW]) }, NEW, 'inconclusive'],
  ['takes them ten days later', { shared: moving(['/', NEW], '2026-03-13') }, NEW, 'inconclusive'],
  [
    'has a season that begins within days',
    {
      changes: [
        { from: '2025-03-04', to: '2025-07-31', pages: ['/drains/'], times: 1.8 },
        { from: DATE, pages: ['/drains/'], times: 1.8 },
      ],
    },
    '/drains/',
    'inconclusive',
  ],
  [
    'loses most clicks while the home page has as many by its searches as ever',
    {
      named: 0.25,
      borrowed: [{ path: '/', from: '/drains/', part: 0.3 }],
      changes: [{ from: DATE, pages: ['/drains/'], times: 0.3 }],
    },
    '/drains/',
    'regressed',
  ],
  [
    'loses most clicks beside another site while the home page keeps its own by the same searches',
    {
      borrowed: [{ path: '/', from: '/drains/', part: 0.8 }],
      changes: [{ from: DATE, pages: ['/drains/'], times: 0.3 }],
    },
    '/drains/',
    'regressed',
    { neighbours: [NEIGHBOUR] },
  ],
  ['loses some to a new page', { shared: moving([OLD, NEW]) }, OLD, 'inconclusive'],
  ['brings searches of its own', { ...found, changes: [begun] }, NEW, 'worked'],
  [
    'is read abroad',
    { changes: [{ from: DATE, pages: ['/drains/'], times: 1, abroad: 1 }] },
    '/drains/',
    'inconclusive',
    { shareAtHome: 0.9 },
  ],
])('a page that %s is judged by what came of it for the site', async (_what, more, page, verdict, rest) => {
  const stores = await openWorkspace();
  // The options come last, so a row can add neighbours or a share at home, or even replace the
  // dates.
  const period = { first: '2025-01-01', last: '2026-04-10', ...rest };
  const siteUid = collectedSite(stores, { ...PLUMBER, ...more }, period);
  expect(releaseJudge(stores, siteUid)({ date: DATE, pages: [page] }, 28)).toBe(verdict);
});

const gained = { from: DATE, pages: [OLD], times: 2 };
/**
 * This starts 78 days after the release, long after the 28 days used above, whereas the next one
 * starts two days after it.
 */
const gone = { from: '2026-05-20', pages: [OLD], times: 0, shown: 0 };
const takenDown = { ...gone, from: '2026-03-05' };
/** For which Google shows the page to which the other one leads. */
const partOfItsSearches: SharedSearch = {
  query: 'hot water',
  paths: [OLD, '/drains/'],
  shown: { movedOn: takenDown.from },
  times: 4,
  position: 4,
  rate: 0.25,
};

// Each row names where the old address finally leads, the pages to log, and the clicks before, the
// clicks after and the verdict. The numbers are exact, so changing a slug, a part or a date may
// shift them. Rows can be compared: drains has 89 before in three of them, so the old page's
// earlier clicks are not added to it. A redirect to the same path on another host gives the same
// 89 and 114 as one to the page itself.
test.each<[string, Partial<MadeUpSite>, string, string[], unknown[]]>([
  [
    'got a new address is judged by both, whichever was logged',
    { shared: moving([OLD, NEW], '2026-03-06') },
    NEW,
    [OLD, NEW],
    [174, 170, 'inconclusive'],
  ],
  [
    'was led to a busy one months later keeps its verdict',
    { pages: { '/': 0.6, '/about/': 0.1, [OLD]: 0.3 }, changes: [gained, gone] },
    '/',
    [OLD],
    [165, 284, 'worked'],
  ],
  [
    'took another one in months later keeps its verdict',
    {
      pages: { '/': 0.5, [NEW]: 0.2, [OLD]: 0.3 },
      changes: [{ ...gained, pages: [NEW] }, gone],
    },
    NEW,
    [NEW],
    [71, 215, 'worked'],
  ],
  [
    'was new is judged without the one that led there months later',
    { pages: { '/': 0.5, [NEW]: 0.2, [OLD]: 0.3 }, changes: [begun, gone] },
    NEW,
    [NEW],
    [0, 105, 'worked'],
  ],
  [
    'stayed as it was loses nothing with one that now leads there',
    { pages: { '/': 0.5, '/drains/': 0.2, [OLD]: 0.3 }, changes: [takenDown] },
    '/drains/',
    ['/drains/'],
    [89, 114, 'inconclusive'],
  ],
  [
    'gained keeps its verdict where one now leads there',
    {
      pages: { '/': 0.5, '/drains/': 0.2, [OLD]: 0.3 },
      changes: [{ ...gained, pages: ['/drains/'] }, takenDown],
      shared: [partOfItsSearches],
    },
    '/drains/',
    ['/drains/'],
    [89, 225, 'worked'],
  ],
  [
    'has the path of one elsewhere loses nothing with one that leads to that',
    { pages: { '/': 0.5, '/drains/': 0.2, [OLD]: 0.3 }, changes: [takenDown] },
    'https://bookings.example/drains/',
    ['/drains/'],
    [89, 114, 'inconclusive'],
  ],
])('a page that %s', async (_what, more, finalPath, logged, expected) => {
  const stores = await openWorkspace();
  const site = { ...PLUMBER, ...more };
  const siteUid = collectedSite(stores, site, { first: '2025-01-01', last: '2026-06-30' });
  // At the first look it was still there.
  for (const path of [OLD, finalPath]) {
    // Both fetches ask for the old address and carry the same time, so their order of insertion
    // alone puts the redirect after the look that found the page in place. A final path that is a
    // full address keeps its own host, since the base then has no effect.
    addSiteFetch(stores.workspace, {
      siteUid,
      target: 'url',
      url: addressOf(site) + OLD,
      finalUrl: new URL(path, addressOf(site)).href,
      httpStatus: 200,
      fetchedAt: '2026-06-30T00:00:00Z',
    });
  }
  // Read after the fetches are stored, so that the redirect is there to be found.
  const judged = judgedSite(stores, getSite(stores.workspace, siteUid)!);
  for (const page of logged) {
    const release = createRelease(stores.workspace, {
      siteUid,
      releaseDate: DATE,
      label: 'Hot water',
      affectedPrefixes: [page],
    });
    const { preClicks, postClicks, verdict } = verdictCard(judged, release)!;
    // Where two pages are logged, both releases have to give the same three values: the old and
    // the new address each count 174 before and 170 after.
    expect([preClicks, postClicks, verdict]).toEqual(expected);
  }
});
