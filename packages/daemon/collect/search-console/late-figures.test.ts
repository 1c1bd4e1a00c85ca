import { expect, test } from 'vitest';
import { replaceDayBundle } from '#engine/storage/warehouse/day-bundle.ts';
import { getPropertyDays } from '#engine/storage/warehouse/property-days.ts';
import { getWindowPages } from '#engine/storage/warehouse/window-figures.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { sumOf } from '#shared/sum.ts';
import { everyDay, type StandInProperty } from '#test/world/google/search-console.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { SOON } from '#test/world/watching-world.ts';
import { startWorld, type World } from '#test/world/world.ts';
import { searchPropertyOf } from '../../sites/search-property.ts';
import { collectFigures } from '../collect-figures.ts';

/**
 * Hours in one step of `pass`, which rounds up to whole steps, so the tests pass multiples of it.
 */
const STEP = 12;
/** The latest day that Google has finished when the world begins. */
const LATEST = '2026-12-04';

interface Watched {
  siteUid: string;
  inGoogle: StandInProperty;
}

async function addSite({ call, google }: World, name: string, more: Partial<StandInProperty>) {
  const domain = `${name}.com.au`;
  const inGoogle: StandInProperty = { siteUrl: `sc-domain:${domain}`, searches: [], ...more };
  // The property has to be there before the site that names it is created.
  google.searchConsole.properties.push(inGoogle);
  const url = `https://${domain}/`;
  const { site } = await call('sites.create', {
    slug: name,
    name,
    domain,
    url,
    gscProperty: inGoogle.siteUrl,
  });
  return { siteUid: site.site_uid, inGoogle };
}

/** Clicks that differ from day to day, so that a day in the wrong place shows. */
function busy(domain: string) {
  // The clicks repeat after 11 days, and 28 is no multiple of 11. A window of 28 days that is off
  // by one day therefore has another sum: the day it gains and the day it loses differ by 5 or 6
  // clicks.
  return datesBetween('2026-08-01', '2027-01-31').map((date, index) => ({
    date,
    query: 'plumber',
    page: `https://${domain}/`,
    clicks: 30 + (index % 11),
    impressions: 400 + (index % 17),
    position: 3,
  }));
}

/** Lets hours pass, a few at a time, with everything that comes due in them done. */
async function pass({ clock, service }: World, hours: number): Promise<void> {
  for (let passed = 0; passed < hours; passed += STEP) {
    await clock.sleep(STEP * HOUR_MS);
    // One more minute after each step, so slightly more time passes than was asked for.
    await clock.advance(HOUR_MS / 60);
    // Waits until no job is active, or the next step would move the clock under work that is still
    // going on.
    await expect.poll(() => service.context.jobs.active(), SOON).toEqual([]);
  }
}

/** The portfolio's clicks of a site, and what Google counted in the same 28 days. */
async function clicksOf({ call, service }: World, { siteUid, inGoogle }: Watched) {
  const { rows } = await call('portfolio.list');
  const row = rows.find(({ site_uid }) => site_uid === siteUid)!;
  const { gsc, workspace } = service.context.stores;
  const property = searchPropertyOf(gsc, getSite(workspace, siteUid)!)!;
  // The earlier of the two days, which sorting as text finds because ISO dates sort by time. A day
  // that isn't known is replaced by `LATEST`.
  const through = [row.gsc_property_trend?.through ?? LATEST, property.dataThrough ?? LATEST].sort()[0]!;
  // The first bound is left out and the last one is in, which makes 28 days: through 2026-12-06
  // they begin on 2026-11-09.
  const counted = inGoogle.searches!.filter(({ date }) => date > addDays(through, -28) && date <= through);
  return {
    through,
    shown: row.gsc_clicks_28d,
    counted: sumOf(counted, ({ clicks }) => clicks),
  };
}

test('the portfolio says what Google counted, also while it is late, and after it has corrected itself', async () => {
  const world = await startWorld({ dueTasks: [collectFigures] });
  await signInToGoogle(world);
  const { searchConsole } = world.google;
  const old = await addSite(world, 'old', { searches: busy('old.com.au') });
  const fresh = await addSite(world, 'fresh', {
    searches: busy('fresh.com.au'),
    addedAt: new Date(),
  });
  // Searched for on two days only, the second of them while Google is late. Its days without
  // searches must not hold back how far its figures are known.
  const quiet = await addSite(world, 'quiet', {
    searches: busy('quiet.com.au').filter(({ date }) => ['2026-11-20', '2026-12-09'].includes(date)),
  });
  const expectAllRight = async (through: string) => {
    for (const site of [old, fresh, quiet]) {
      const { counted, ...found } = await clicksOf(world, site);
      // Compares the day reached and the clicks at once, so right clicks for the wrong 28 days
      // don't pass.
      expect(found).toEqual({ through, shown: counted });
    }
  };

  await world.call('runs.runDue');
  expect(await clicksOf(world, old)).toMatchObject({ through: LATEST, shown: expect.any(Number) });
  // Nobody knows yet, which is not the same as none.
  expect(await clicksOf(world, fresh)).toMatchObject({ shown: null });
  await pass(world, 48);
  await expectAllRight('2026-12-06');

  // The day given here is itself still shown, as the next expectation has it: three days later the
  // figures reach the 7th and no further.
  searchConsole.lateSince = '2026-12-07';
  await pass(world, 3 * 24);
  await expectAllRight('2026-12-07');
  searchConsole.lateSince = null;
  await pass(world, 12);
  await expectAllRight('2026-12-10');

  // This day is stored already and lies within the 28 days up to 2026-12-11, so the sum is right
  // only if the day is read again.
  const restated = old.inGoogle.searches!.find(({ date }) => date === '2026-11-25')!;
  restated.clicks += 100;
  await pass(world, 24);
  await expectAllRight('2026-12-11');
});

// While another site's property shows that Google is late, the figures stop at the 7th. Otherwise
// the silence is taken for days without searches, up to seven days short of the time passed:
// 2026-12-04 and 16 days make the 20th, and the 13th is expected.
test.each<[days: number, sites: string[], through: string]>([
  [16, ['old', 'new'], '2026-12-07'],
  // Two entries of one site can lose their searches together, and an only site can lose them at any time.
  [16, ['old', 'shop.old'], '2026-12-13'],
  [16, ['old'], '2026-12-13'],
  // Google isn't late for so long, so both have lost theirs.
  [30, ['old', 'new'], '2026-12-27'],
])('%d days after Google got stuck, the days of %j are known up to %s', async (days, names, through) => {
  const world = await startWorld({ dueTasks: [collectFigures] });
  await signInToGoogle(world);
  const sites = await Promise.all(
    names.map((name) => addSite(world, name, { searches: busy(`${name}.com.au`) })),
  );
  const { gsc, workspace } = world.service.context.stores;
  const reach = () =>
    sites.map(({ siteUid }) => searchPropertyOf(gsc, getSite(workspace, siteUid)!)!.dataThrough);
  world.google.searchConsole.lateSince = '2026-12-07';
  await pass(world, days * 24);
  expect(reach()).toEqual(names.map(() => through));
  world.google.searchConsole.lateSince = null;
  // Once Google has caught up, days that were taken for empty must have their clicks too.
  await pass(world, 36);
  for (const site of sites) {
    const { counted, shown } = await clicksOf(world, site);
    expect(shown).toBe(counted);
  }
});

test('a day whose pages come later than its total is read again, and a quiet one is no gap', async () => {
  const world = await startWorld({ dueTasks: [collectFigures] });
  await signInToGoogle(world);
  const { searchConsole } = world.google;
  const searches = [
    { ...SEARCH, date: '2026-11-02' },
    { ...SEARCH, date: '2026-11-28' },
  ];
  const { siteUid } = await addSite(world, 'old', { searches });
  // Bound, since it is called on its own below, and kept so that it can be put back.
  const answer = searchConsole.answer.bind(searchConsole);
  // As text, the dimensions query and page contain "page" as well, so both lists with pages come
  // back without rows. Other requests get their usual answer.
  searchConsole.answer = (path, body) =>
    String((body as { dimensions?: string[] }).dimensions).includes('page')
      ? Response.json({ responseAggregationType: 'byPage' })
      : answer(path, body);
  // An empty list of pages is not an error of the run.
  expect((await world.call('runs.runDue')).result).toMatchObject({ errors: [] });
  const pages = () =>
    getWindowPages(world.service.context.stores.gsc, siteUid, '2026-11-01', LATEST).map(
      ({ clicks }) => clicks,
    );
  const investigated = async () => {
    const { current, pageCoverage } = await world.call('site.investigation', { siteUid, days: 7 });
    return [current!.endDate, pageCoverage.previousDays, pageCoverage.currentDays];
  };
  expect(pages()).toEqual([]);
  // Nobody knows yet which pages had the clicks of the 28th, so none is compared by it.
  expect(await investigated()).toEqual(['2026-11-27', 7, 7]);
  searchConsole.answer = answer;
  await pass(world, 36);
  // Both days have the same page, so it is one entry with 2 + 2 clicks.
  expect(pages()).toEqual([2 * SEARCH.clicks]);
  // The end has moved past the 28th, which can be compared now that its pages are known.
  expect(await investigated()).toEqual(['2026-11-29', 7, 7]);
});

test('a day whose searches Google left out is read again for ten days, and compared with none meanwhile', async () => {
  const world = await startWorld({ dueTasks: [collectFigures] });
  await signInToGoogle(world);
  const { searchConsole } = world.google;
  // Counted in the totals of its day, but without a query that could be listed.
  const rare = { ...SEARCH, query: null, impressions: 2 };
  const { siteUid } = await addSite(world, 'old', {
    searches: [...everyDay('2026-09-01', '2027-01-31', [SEARCH]), { ...rare, date: '2026-11-20' }],
  });
  // On a quiet day there may be none that Google would list.
  const quiet = await addSite(world, 'quiet', { searches: everyDay('2026-09-01', '2027-01-31', [rare]) });
  const answer = searchConsole.answer.bind(searchConsole);
  let asked = 0;
  searchConsole.answer = (path, body) => {
    const { startDate, dimensions } = body as { startDate?: string; dimensions?: string[] };
    if (startDate !== LATEST || !dimensions?.includes('query')) return answer(path, body);
    // A day is asked for by query and again by query and page. Only the first is counted, so that
    // one reading of the day adds one.
    if (dimensions.length === 1 && path.includes('old')) asked += 1;
    return Response.json({ responseAggregationType: 'byProperty' });
  };
  const coverage = async (of = siteUid) =>
    (await world.call('site.searchChanges', { siteUid: of, days: 7 })).queries.currentDays;
  await world.call('runs.runDue');
  // The busy site lacks the one day that was held back, 6 of 7, while the quiet site has all 7
  // although its queries are never listed.
  expect([asked, await coverage(), await coverage(quiet.siteUid)]).toEqual([1, 6, 7]);
  await pass(world, 3 * 24);
  // The first reading and at least two more in three days.
  expect(asked).toBeGreaterThanOrEqual(3);
  searchConsole.answer = answer;
  await pass(world, 36);
  expect(await coverage()).toBe(7);
});

test('a site that nobody searches for has no known figures for ten days, and none from then on', async () => {
  const world = await startWorld({ dueTasks: [collectFigures] });
  await signInToGoogle(world);
  const site = await addSite(world, 'empty', {});
  // Nine days are still within the ten, and the three that follow go beyond them. Unknown is null,
  // and known to be none is 0.
  await pass(world, 9 * 24);
  expect(await clicksOf(world, site)).toMatchObject({ shown: null });
  await pass(world, 3 * 24);
  expect(await clicksOf(world, site)).toMatchObject({ shown: 0 });
  await pass(world, 2 * 24);
  expect(await clicksOf(world, site)).toMatchObject({ shown: 0 });
});

test('days that were stored as days without searches before Google showed them are put right', async () => {
  const world = await startWorld({ dueTasks: [collectFigures] });
  await signInToGoogle(world);
  const site = await addSite(world, 'old', { searches: everyDay('2026-01-01', '2026-12-02', [SEARCH]) });
  const { gsc, workspace } = world.service.context.stores;
  // As if it had been linked in spring, when Google didn't show it yet.
  for (const date of datesBetween('2026-04-01', LATEST)) {
    // Final days without any rows, which nothing marks as doubtful. The searches above begin in
    // January, so up to 2026-12-02 each of them contradicts Google.
    replaceDayBundle(gsc, {
      siteUid: site.siteUid,
      date,
      dataState: 'final',
      propertyAnchor: { filterScope: 'unfiltered' },
      pageAnchor: {},
      queries: { filterScope: 'unfiltered', rows: [] },
      pages: { rows: [] },
      queryPages: { rows: [] },
    });
  }
  // A single run has to replace all of these days.
  await world.call('runs.runDue');
  const property = searchPropertyOf(gsc, getSite(workspace, site.siteUid)!)!;
  const days = getPropertyDays(gsc, property, '2026-04-01', LATEST);
  // Google is late with the last two.
  expect(days.map(({ date, clicks }) => [date, clicks])).toEqual(
    datesBetween('2026-04-01', '2026-12-02').map((date) => [date, SEARCH.clicks]),
  );
});

/**
 * Stands below the tests that use it, which works because their bodies run only after the whole
 * module has been evaluated.
 */
const SEARCH = { query: 'plumber', page: 'https://old.com.au/', clicks: 2, impressions: 10, position: 3 };
