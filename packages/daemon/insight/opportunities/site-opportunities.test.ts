/*
 * Follows made-up days of searches and crawl findings through the service to the answer of
 * `site.opportunities`, and in places on to the stored findings and the inbox. Most tests fill the
 * stores for a site, call the service, and compare quick wins, shared queries, the radar or the
 * top actions with figures that can be worked out by hand. The figures are given for one day, so a
 * pair that is the same on all 28 days counts 28 times. Each test starts a world of its own, but
 * within a test the steps build on one another, as settings, alerts and the clock are changed
 * between calls.
 */
import { expect, test } from 'vitest';
import { all } from '#engine/storage/query.ts';
import { upsertKeywordMetric } from '#engine/storage/spend/keyword-metrics.ts';
import { saveAlert } from '#engine/storage/workspace/alerts.ts';
import { listCrawlFindings, replaceFindingsForKind } from '#engine/storage/workspace/crawl-findings.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { upsertSiteLocation } from '#engine/storage/workspace/site-locations.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { collectedSite } from '#test/judgements/collected-site.ts';
import type { MadeUpSite } from '#test/judgements/made-up-site.ts';
import { searchedSite } from '#test/support/searched-site.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { START } from '#test/world/set-clock.ts';
import { startWorld } from '#test/world/world.ts';
import { saveDiagnosis } from '../../collect/search-console/save-diagnosis.ts';
import { sortQueries } from '../../sites/follow-settings.ts';

/**
 * The last day with searches. Windows end here and not at the clock's day, so the day counts
 * further down hang on it.
 */
const LAST = '2026-12-04';
/**
 * Impressions and clicks are those of a single day.
 */
const pair = (query: string, path: string, impressions: number, clicks: number, position: number) => ({
  query,
  path,
  impressions,
  clicks,
  position,
});

test('nearly good rankings, and queries that pages share, are found in 28 whole days of searches', async () => {
  const world = await startWorld();
  const { service } = world;
  const { stores } = service.context;
  const pairs = [
    pair('hot water perth', '/hot-water', 20, 0, 8),
    // The same page, so nothing that it shares the search with.
    pair('hot water perth', '/hot-water?gclid=1', 10, 0, 8),
    pair('north plumbing', '/', 50, 30, 5),
    pair('blocked drain', '/drains', 10, 0, 12.4),
    pair('blocked drain', '/blog/drains', 9, 0, 14),
    pair('rare', '/rare', 0, 0, 9),
    pair('well placed', '/', 40, 8, 2),
  ];
  // With a brand pattern set, the diagnosis doesn't look for the site's name in the searches.
  // "Brand" can then come only from the sorted queries.
  const siteUid = searchedSite(
    stores,
    'north',
    {
      last: LAST,
      count: 28,
      day: () => ({ clicks: 40, queries: { 'north plumbing': 30, 'blocked drain': 1 }, pairs }),
    },
    { brand_exclude_regex: 'north' },
  );
  // Has to run before the first answer, which reads the segments that are stored under the site's
  // ruleset. Without them "north plumbing" would pass for a general search.
  await sortQueries(service.context, siteUid);
  // Freezes "/drains" and is to leave "/blog/drains" alone, though both share the search "blocked
  // drain".
  createRelease(stores.workspace, {
    siteUid,
    releaseDate: LAST,
    label: 'Drains',
    affectedPrefixes: ['/drains/'],
    freezeActive: true,
    postCrawlReadDate: '2026-12-21',
  });
  // Searches in Australia, where the site is, and in one city.
  for (const [locationCode, searchVolume] of [
    [2036, 320],
    [1000339, 40],
  ] as const) {
    const figures = { searchVolume, keywordDifficulty: null, cpc: null, mainIntent: null, noData: false };
    // The capitals are on purpose: the query is written "blocked drain", and the two have to meet
    // in their normalised form.
    upsertKeywordMetric(stores.dfs, { keyword: 'Blocked Drain', locationCode, ...figures });
  }
  // Changes the site's place for good, not just for this one reading.
  const drainsFrom = async (defaultLocationCode: number) => {
    await world.call('sites.update', { siteUid, defaultLocationCode });
    const { quickWins } = await world.call('site.opportunities', { siteUid });
    return quickWins.find(({ page }) => page.endsWith('/drains'))!.searchVolume;
  };
  // The city has a figure of its own, which goes before the 320 of the country.
  expect(await drainsFrom(1000339)).toBe(40);
  // Nothing is known of this city alone, and figures are only sold of the country.
  expect(await drainsFrom(1000286)).toBe(320);
  // Puts the country back, on which the volume of 320 further down relies.
  await world.call('sites.update', { siteUid, defaultLocationCode: 2036 });
  const found = await world.call('site.opportunities', { siteUid });
  // All 28 days are final, so nothing has to be scaled.
  expect(found.quickWinBasis).toMatchObject({ status: 'native', reason: null });
  const win = (path: string) => found.quickWins.find(({ page }) => page.endsWith(path));
  // "rare" was never shown, and "well placed" stands at 2, above the range from 4 to 20. The two
  // addresses of the hot water page make one win, and "north plumbing" stays in although it is a
  // brand search.
  expect(found.quickWins).toHaveLength(4);
  // 30 impressions a day make 840. The low estimate takes the click rate of the third place and
  // the high one that of the first, and at neither has the site enough searches for a rate of its
  // own.
  expect(win('/hot-water')).toMatchObject({
    impressions: 840,
    estimatedAdditionalClicks: { low: 53, high: 160, basis: 'default_conservative_curve' },
    frozen: false,
    searchVolume: null,
  });
  // Matches the home page alone, as other addresses go on after the slash. Brand searches are
  // listed but add nothing to the rates, which is why 1,400 impressions at position 5 leave that
  // target without a sample below.
  expect(win('.example/')).toMatchObject({ segment: 'brand' });
  // The freeze lasts until the day on which the release is to be read again.
  expect(win('/drains')).toMatchObject({
    frozen: true,
    freezeUntil: '2026-12-21',
    searchVolume: 320,
  });
  expect(win('/blog/drains')).toMatchObject({ frozen: false });
  // 9 of the 19 daily impressions fall to the second page, which is 47.4 percent, and the first
  // has 10 times 28. "hot water perth" is missing because its two addresses are one page.
  expect(found.cannibalisation).toMatchObject([
    { query: 'blocked drain', severity: 'high', nonPrimarySharePct: 47.4, primary: { impressions: 280 } },
  ]);
  // The site's own searches at position 8 say more than the usual rate; nobody saw it at position 10.
  expect(found.radar).toMatchObject({
    finalDays: 28,
    truncatedDays: 0,
    targets: [
      { position: 10, ctr: 0.019, sample: null },
      { position: 8, ctr: 0, sample: 840 },
      { position: 5, ctr: 0.038, sample: null },
    ],
  });
  // A page that is frozen goes to the end, as it is not to be touched yet.
  expect(found.topActions[0]).toMatchObject({ rank: 1, kind: 'quick_win', frozen: false });
  expect(found.topActions.at(-1)).toMatchObject({ frozen: true });

  await saveDiagnosis(service.context, siteUid);
  const stored = listCrawlFindings(stores.workspace, siteUid, { findingKind: 'quick_win' });
  // Sorted, so that the order of storage doesn't matter. Of the four wins, three are stored.
  expect(stored.map(({ severity }) => severity).sort()).toEqual(['info', 'info', 'medium']);
  // Asks anew at each call, since the clock and the property change in between.
  const inboxKinds = async () => (await world.call('triage.list', {})).items.map(({ kind }) => kind);
  expect(await inboxKinds()).toContain('quick_win');
  // Once no searches have come in for a while, nobody knows whether it still holds.
  world.clock.set('2026-12-20');
  expect(await inboxKinds()).not.toContain('quick_win');
  // With the clock left late, the last check would pass for staleness and prove nothing about the
  // property.
  world.clock.set(START);

  // Fewer than 28 days are turned down before anything is estimated, however complete they are.
  const short = await world.call('site.opportunities', { siteUid, rangeDays: 14 });
  expect(short).toMatchObject({ quickWins: [], quickWinBasis: { status: 'rejected' } });

  // Without the property there is nothing left that an entry could open.
  await world.call('sites.update', { siteUid, gscProperty: null });
  expect(await inboxKinds()).not.toContain('quick_win');
});

test('a page is no quick win while it is gone from its very address', async () => {
  const { call, service } = await startWorld({ dueTasks: [] });
  const { workspace } = service.context.stores;
  // "/menu/" and "/menu" count as one page with 60 impressions a day, but as two addresses when
  // one of them is dead. The three forms of "/functions" differ in their marks only, and so die
  // together.
  const pairs = [
    pair('lunch', '/menu/', 40, 0, 8),
    pair('lunch', '/menu', 20, 0, 8),
    pair('parties', '/functions', 60, 0, 8),
    pair('parties', '/functions?utm_source=maps', 20, 0, 8),
    pair('parties', '/functions#book', 20, 0, 8),
  ];
  const siteUid = searchedSite(service.context.stores, 'cafe', {
    last: LAST,
    count: 28,
    day: () => ({ pairs }),
  });
  // Gathers what the answer, its top actions, the stored view and the inbox say, so that one
  // comparison shows where they disagree.
  const listed = async () => {
    const { quickWins, topActions } = await call('site.opportunities', { siteUid });
    const { items } = await call('triage.list', {});
    // Reads what `saveDiagnosis` stored, so a new address appears here only after the next run.
    const forAgents = all<{ page_url: string }>(workspace.db, 'SELECT page_url FROM v_quick_wins');
    const inInbox = items.filter(({ kind }) => kind === 'quick_win').length;
    const paths = [quickWins.map(({ page }) => page), topActions.map(({ targetUrl }) => targetUrl!)];
    return [...paths, forAgents.map(({ page_url }) => page_url)]
      .map((urls) => urls.map((url) => new URL(url).pathname).join(' '))
      .concat(`${inInbox} told`);
  };
  await saveDiagnosis(service.context, siteUid);
  const before = await listed();
  // Both stand at 8, and "/functions" comes first with 100 impressions a day to 60. The menu goes
  // by "/menu/", the address that was shown more. The inbox tells of both wins in one entry.
  expect(before).toEqual(['/functions /menu/', '/functions /menu/', '/functions /menu/', '1 told']);

  // The path is the key, so the later call with "cleared" is meant for the alert that was opened
  // before.
  const alert = (path: string, state: 'open' | 'cleared') =>
    saveAlert(workspace, {
      ...{ alert_key: path, site_uid: siteUid, kind: 'dead_url', detector: 'dead_urls', severity: 'high' },
      ...{ state, cleared_at: state === 'open' ? null : '', occurrence: 1 },
      ...{ first_seen_at: '', last_seen_at: '', opened_at: '', updated_at: '' },
      evidence_json: JSON.stringify({ url: `https://cafe.example${path}` }),
    });
  // The dead addresses belong to the key under which the diagnosis keeps its answer, so a change
  // in them isn't met with the answer from before.
  for (const path of ['/menu/', '/functions']) alert(path, 'open');
  // What was stored before the alerts is told no more; the address that lives is found with the next searches.
  expect(await listed()).toEqual(['/menu', '/menu', '', '0 told']);
  await saveDiagnosis(service.context, siteUid);
  expect(await listed()).toEqual(['/menu', '/menu', '/menu', '1 told']);
  for (const path of ['/menu/', '/functions']) alert(path, 'cleared');
  await saveDiagnosis(service.context, siteUid);
  // Nothing about the dead pages may stick: with the alerts cleared, all four places say what they
  // said at first.
  expect(await listed()).toEqual(before);
});

test('one page is to be chosen only where several are shown in turn, and what is near comes first', async () => {
  const { call, service } = await startWorld();
  // Makes a search that two pages share, as a function of the date. Usually both are shown 20
  // times a day. With `isMoved` the first has all 40 up to the day of the move, and the second has
  // them from then on.
  const two =
    (query: string, paths: [string, string], { isMoved = false, position = 5 } = {}) =>
    (date: string) =>
      paths
        .filter((_, at) => !isMoved || date < '2026-11-20' === (at === 0))
        .map((path) => pair(query, path, isMoved ? 40 : 20, 0, position));
  // Each search but "gas leak" has a reason not to be told: shown together, moved more than a week
  // before the end, pages of two suburbs, the business's own name, or a single page.
  const searches = [
    // Google marks a shop's pages anew all the time.
    (date: string) => two('gas leak', [`/gas?srsltid=${date}`, '/leaks'])(date),
    two('hot water', ['/hot-water', '/heaters']),
    two('blocked drain', ['/old', '/new'], { isMoved: true }),
    two('plumber near me', ['/plumber-fitzroy', '/plumber-carlton']),
    two('salt pot plumbing phone', ['/', '/contact'], { position: 1 }),
    () => [pair('far', '/far', 60, 0, 18), pair('salt pot plumbing', '/', 100, 90, 1)],
  ];
  const days = {
    last: LAST,
    count: 28,
    day: (date: string) => ({
      // Each was shown forty times, but for the one that shows two pages at a time.
      queries: {
        'gas leak': 3,
        'hot water': 1,
        'blocked drain': 3,
        'plumber near me': 3,
        'salt pot plumbing phone': 3,
      },
      pairs: searches.flatMap((of) => of(date)),
    }),
  };
  // No brand pattern is set here, so the name itself marks the searches for the business. That
  // takes a place above 4, which both of them have.
  const named = { name: 'Salt Pot Plumbing' };
  const siteUid = searchedSite(service.context.stores, 'saltpot', days, named);
  const found = await call('site.opportunities', { siteUid });
  // The new mark of each day would make 28 pages of one. Taken together there are two pages, and
  // 40 impressions on each of 28 days.
  expect(found.cannibalisation).toMatchObject([
    { query: 'gas leak', severity: 'high', totalImpressions: 28 * 40 },
  ]);
  // "/new" was shown on 15 days, 600 times in all. The pages that share a search have 560 each at
  // the same place 5, so it leads.
  expect(found.quickWins[0]).toMatchObject({ query: 'blocked drain', page: expect.stringContaining('/new') });
  // "far" was shown 1,680 times, more than the others listed, yet a step from 18 to 12 gains the
  // fewest clicks. The order goes by that gain and not by impressions.
  expect(found.quickWins.findLast(({ segment }) => segment !== 'brand')).toMatchObject({ query: 'far' });
  // Those who search for the business by its name say nothing of how often others choose the first place.
  expect(found.quickWins[0]!.estimatedAdditionalClicks.basis).toBe('default_conservative_curve');
});

// The same outcome is expected under both ways of counting.
test.each([{}, { shareAtHome: 0.7 }])(
  'only pages that take each other’s place are told: %j',
  async (counted) => {
    const { call, service } = await startWorld();
    const often = { times: 40, position: 1, rate: 0.3 };
    // Four searches with two addresses each, of which just "colour" is a real contest. The others
    // are a search for the name, two pages shown side by side, and a page beside the map link.
    const site: MadeUpSite = {
      slug: 'fenwick',
      kind: 'trade',
      clicks: 10,
      pages: { '/': 1 },
      shared: [
        { query: "o'fenwick & co. hair-craft", paths: ['/', '/contact/'], shown: 'in turn', ...often },
        { query: 'perm', paths: ['/perms/', '/guides/perms/'], shown: 'together', joins: 0.45, ...often },
        { query: 'colour', paths: ['/colour/?srsltid=AfmB', '/guides/colour/'], shown: 'in turn', ...often },
        // One of them is the business's link on the map.
        { query: 'updo', paths: ['/?utm_source=gbp', '/updo/'], shown: 'in turn', ...often },
      ],
    };
    const days = { first: '2026-11-07', last: LAST, daysWithoutPages: 6, ...counted };
    // Written with another apostrophe and a plus where the search has "&", so the name has to be
    // found across spellings.
    const named = { name: 'O’Fenwick + Co Hair-Craft' };
    const siteUid = collectedSite(service.context.stores, site, { ...days, site: named });
    const { cannibalisation } = await call('site.opportunities', { siteUid });
    expect(cannibalisation.map(({ query }) => query)).toEqual(['colour']);
    const { primary, competing } = cannibalisation[0]!;
    // The address was shown with a mark, and is to be told without it.
    expect([primary, ...competing].map(({ url }) => new URL(url).search)).toEqual(['', '']);
  },
);

test('a name that others search for as well is worth a better place', async () => {
  const { call, service } = await startWorld();
  // At 8 the page isn't among the first three, so the search can't be taken for the brand,
  // whatever the name. Otherwise the low weight of a brand would hold it back.
  const pairs = [pair('carpet cleaning geelong', '/', 100, 2, 8)];
  const days = { last: LAST, count: 28, day: () => ({ pairs }) };
  const named = { name: 'Carpet Cleaning Geelong' };
  const siteUid = searchedSite(service.context.stores, 'carpets', days, named);
  const { topActions } = await call('site.opportunities', { siteUid });
  expect(topActions).toMatchObject([{ title: 'Improve the page for “carpet cleaning geelong”' }]);
});

// The extra brackets are needed because the test takes one argument, which is itself a list. The
// first run has no locations, so towns come from the table of places; the second makes the site a
// chain.
test.each([[[]], [['Ballarat salon', 'Geelong salon']]])(
  'a page below one of the first three is no quick win, unless that is of another place: %j',
  async (locations) => {
    const { call, service } = await startWorld();
    const { stores } = service.context;
    const places = ['/hairdresser-ballarat', '/hairdresser-geelong'] as const;
    // Eight searches, each with a different relation between the page that ranks and the one above
    // it. From the tenth day before the end, "/colour" has taken the place of "/old-colour".
    const day = (date: string) => ({
      pairs: [
        pair('hair by us', '/', 20, 15, 1),
        pair('hair by us', '/?utm_source=maps', 20, 15, 1),
        pair('hair by us', '/contact', 30, 0, 6),
        pair('hairdresser near me', places[0], 40, 8, 2),
        pair('hairdresser near me', places[1], 40, 0, 7),
        pair('hairdresser ballarat', places[0], 40, 8, 2),
        pair('hairdresser ballarat', places[1], 40, 0, 7),
        // The business also stands on the map, with a link of its own.
        pair('balayage', '/?utm_source=gbp', 80, 16, 1),
        pair('balayage', '/balayage', 40, 0, 7),
        pair('updo', '/?utm_source=gbp', 80, 16, 1),
        pair('updo', '/', 40, 0, 8),
        pair('fringe', '/?utm_source=gbp', 40, 8, 1),
        pair('fringe', '/', 40, 0, 8),
        // Shown to a few only, or until it moved.
        pair('perm', '/perms', 4, 1, 2),
        pair('perm', '/', 40, 0, 8),
        date < '2026-11-25' ? pair('colour', '/old-colour', 40, 8, 2) : pair('colour', '/colour', 40, 0, 8),
      ],
    });
    const siteUid = searchedSite(stores, 'hair', { last: LAST, count: 28, day });
    for (const label of locations) upsertSiteLocation(stores.workspace, { siteUid, label });
    const { quickWins } = await call('site.opportunities', { siteUid });
    const found = quickWins.map(({ query, page }) => `${query} ${new URL(page).pathname}`);
    // "/contact" stays out below the home page. For "hairdresser ballarat" the search itself names
    // the town of the upper page, so Ballarat occurs twice and the exception for branches fails;
    // "near me" names none. "/perms" was shown 4 times a day to the 40 of the page below, less
    // than half as often, and so doesn't count as above it.
    expect(found.sort()).toEqual([
      'balayage /balayage',
      'colour /colour',
      'fringe /',
      `hairdresser near me ${places[1]}`,
      'perm /',
      'updo /',
    ]);
    // The mean with the map link, weighted by impressions, would be 4.5 for "fringe". For "updo"
    // it would be about 3.3, and the page would drop out as one that ranks well already.
    const onMap = quickWins.filter(({ query }) => ['fringe', 'updo'].includes(query));
    expect(onMap.map(({ position }) => position)).toEqual([8, 8]);
  },
);

test('those who search for the business in words of their own raise no promise', async () => {
  const { call, service } = await startWorld();
  // The first search has 840 clicks on 1,400 impressions, far above the usual rate, and is kept
  // out of the site's own. The one on the last day has 2 clicks, which can't exceed an allowance
  // that starts at 2, so it counts.
  const day = (date: string) => ({
    pairs: [
      pair('the hair place on high street', '/', 50, 30, 1),
      pair('perm', '/perms', 10, 2, 1),
      // Two clicks are no sign of that.
      ...(date === LAST ? [pair('perm for short hair', '/perms', 3, 2, 1)] : []),
      pair('colour', '/colour?gclid=1', 100, 0, 8),
    ],
  });
  const siteUid = searchedSite(service.context.stores, 'hair', { last: LAST, count: 28, day });
  const { quickWins } = await call('site.opportunities', { siteUid });
  // For the first place, 280 and 3 impressions with 56 and 2 clicks give 58 of 283. On 2,800
  // impressions that is 574 clicks. Had the search for the business been counted too, the promise
  // would be about 1,494.
  expect(quickWins).toMatchObject([
    {
      page: 'https://hair.example/colour',
      estimatedAdditionalClicks: { high: Math.round((2800 * 58) / 283) },
    },
  ]);
});

test('a day that is missing or cut short is told to the radar, and the estimates are made of the others', async () => {
  const { call, service } = await startWorld();
  // One day is missing altogether and the next is cut short. The second still counts as final,
  // which leaves 27.
  const day = (date: string) =>
    date === '2026-11-20'
      ? null
      : { pairs: [pair('menu', '/menu', 100, 0, 12)], truncated: date === '2026-11-21' };
  const siteUid = searchedSite(service.context.stores, 'gap', { last: LAST, count: 28, day });
  const { radar, quickWinBasis, quickWins } = await call('site.opportunities', { siteUid });
  expect(radar).toMatchObject({ windowDays: 28, finalDays: 27, truncatedDays: 1 });
  expect(quickWinBasis).toMatchObject({ status: 'normalised' });
  // The impressions stay as counted, 27 times 100. The clicks are scaled by 28/27, as if there had
  // been 2,800, and 532 is about 19 percent of that.
  expect(quickWins).toMatchObject([{ impressions: 2700, estimatedAdditionalClicks: { high: 532 } }]);
});

test('the answer for a large site keeps its size, and says from how many impressions on a search counts', async () => {
  const world = await startWorld();
  // Daily impressions run from 1 to 40, with 300 searches for each number, so many searches tie at
  // whatever limit is drawn.
  const pairs = Array.from({ length: 12_000 }, (_, index) =>
    pair(`a search of some words ${index}`, `/a/page/with/a/long/address/${index}`, 1 + (index % 40), 0, 11),
  );
  const siteUid = searchedSite(world.service.context.stores, 'large', {
    last: LAST,
    count: 28,
    day: () => ({ pairs }),
  });
  const { quickWins, radar } = await world.call('site.opportunities', { siteUid });
  // The limit is set by the pair at index 2,000, which was shown 34 times a day, or 952 in 28
  // days. Those that tie with it stay, so the seven numbers from 34 to 40 leave 2,100 and not
  // 2,000.
  expect(quickWins.length).toBeLessThanOrEqual(2100);
  expect(quickWins.every(({ impressions }) => impressions >= radar.minImpressions)).toBe(true);
});

test('a broken link has its place among hundreds of pages without a description', async () => {
  const { call, service } = await startWorld({ dueTasks: [] });
  const { workspace } = service.context.stores;
  const siteUid = siteIn(workspace, { slug: 'wide' });
  const found = (rule: string, severity: 'medium' | 'low', path: string | number) => ({
    pageUrl: `https://wide.example/${path}`,
    severity,
    title: rule,
    detail: '',
    evidence: { rule },
  });
  const pages = Array.from({ length: 300 }, (_, index) => index);
  // The broken link is put in last, behind 600 others, where it would be lost first if the list
  // were cut by order alone.
  replaceFindingsForKind(workspace, siteUid, 'crawl', [
    ...pages.map((page) => found('missing_description', 'low', page)),
    ...pages.map((page) => found('missing_title', 'medium', page)),
    found('broken_link', 'medium', 'menu'),
  ]);
  const { findings } = await call('site.opportunities', { siteUid });
  const { items } = await call('inbox.list', { siteUid });
  // Builds the focus from a finding's title and address, the form in which an inbox entry points
  // to it.
  const places = findings.map(({ title, affectedUrl }) => inboxFocus.finding(title, affectedUrl!));
  expect(items.map(({ title }) => title).sort()).toEqual(['broken_link', 'missing_title (300 pages)']);
  // An entry whose finding is absent from the list would lead its reader nowhere.
  for (const { action } of items) expect(places).toContain(action.target.focus);
});

test('one fault of several pages is one thing to do', async () => {
  const { call, service } = await startWorld({ dueTasks: [] });
  const { workspace } = service.context.stores;
  const siteUid = siteIn(workspace, { slug: 'wide' });
  // The home page has all three faults, so grouping by page instead of by fault would give two
  // entries and not three.
  const faults = [
    ['Broken link', '/'],
    ['Broken link', '/a'],
    ['Not encrypted', '/'],
    ['Not encrypted', '/a'],
    ['No title', '/'],
  ] as const;
  replaceFindingsForKind(
    workspace,
    siteUid,
    'crawl',
    faults.map(([title, path]) => ({
      ...{ pageUrl: `https://wide.example${path}`, title, detail: '' },
      severity: 'high' as const,
    })),
  );
  const { topActions } = await call('site.opportunities', { siteUid });
  expect(topActions.map(({ title }) => title).sort()).toEqual([
    'Broken link (2 pages)',
    'No title',
    'Not encrypted (2 pages)',
  ]);
});

test('a fault of more pages than are read is told with the pages that it has at least', async () => {
  const { call, service } = await startWorld({ dueTasks: [] });
  const { workspace } = service.context.stores;
  const siteUid = siteIn(workspace, { slug: 'wide' });
  const found = (rule: string, severity: 'high' | 'medium', page: number) => ({
    pageUrl: `https://wide.example/${page}`,
    severity,
    title: rule,
    detail: '',
    evidence: { rule },
  });
  // The second fault is milder and comes after 300 graver ones, so it shows whether the answer
  // reaches past them.
  replaceFindingsForKind(workspace, siteUid, 'crawl', [
    ...Array.from({ length: 300 }, (_, page) => found('Not encrypted', 'high', page)),
    found('No title', 'medium', 0),
  ]);
  const { topActions } = await call('site.opportunities', { siteUid });
  // The number is a lower bound, counted from the findings that were read. Comparing the whole
  // list also shows that "No title" isn't among the actions.
  expect(topActions.map(({ title }) => title)).toEqual(['Not encrypted (199 or more pages)']);
});
