/*
 * Stores search days for sites of one Search Console property and reads them back through the
 * daemon's methods, to see which totals are said to be shared and which pages and clicks go to
 * which site. Each test starts a world of its own. Which other sites are stored there decides
 * whose a page is, so the order of adding and asking matters. The data turns on fixed dates, from
 * which the expected losses and sums follow.
 */
import { expect, test } from 'vitest';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { connectedAgent } from '#test/support/connected-agent.ts';
import { addSearchDays } from '#test/support/searched-site.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

const PROPERTY = 'sc-domain:fern.example';
/**
 * Seventy days that end on 4 December begin on 26 September, so the turns on 20 October and 7
 * November and the release on 20 November lie within them.
 */
const DAYS = { last: '2026-12-04', count: 70, day: () => ({ clicks: 10, pages: { '/': 10 } }) };
const CLICKS =
  'Google clicks and impressions are those of all sites in fern.example together, not of check.fern.example alone.';
/**
 * Names the site but not the property, so taking out "check." gives the main site's sentence.
 */
const VISITS =
  'Visits are those of all sites in one Google Analytics property, not of check.fern.example alone.';

test('wherever a total counts other sites too, it says so, and only there', async () => {
  const world = await startWorld();
  const { stores } = world.service.context;
  const add = (slug: string, url: string) => {
    const google = { gsc_property: PROPERTY, ga4_property_id: '7' };
    const siteUid = siteIn(stores.workspace, { slug, url, ...google });
    activateSource(stores.gsc, siteUid, PROPERTY);
    // All of the clicks are the main site's.
    addSearchDays(stores, siteUid, 'https://fern.example', DAYS);
    return siteUid;
  };
  const main = add('fern', 'https://fern.example');
  // Both sites must be stored before either is asked: the main site's visits are shared only once
  // a second site links the same Analytics property.
  const checker = add('checker', 'https://check.fern.example');

  // Gathers seven notes on searches and six on visits, since two of the calls are read for
  // searches alone and one for visits alone.
  const said = async (siteUid: string) => {
    const { rows } = await world.call('portfolio.list');
    const row = rows.find(({ site_uid }) => site_uid === siteUid)!;
    const timeline = await world.call('site.timeline', { siteUid, rangeDays: 28 });
    const history = await world.call('site.history', { siteUid });
    const { sites: daily } = await world.call('briefing.daily', { siteUids: [siteUid] });
    const { sites: weekly } = await world.call('briefing.weekly', { siteUids: [siteUid] });
    const { data } = await world.call('reports.preview', { siteUid, month: '2026-11' });
    return {
      searches: [
        row.gsc_coverage!.whoseSearches,
        timeline.gscCoverage.whoseSearches,
        history.whoseSearches,
        (await world.call('site.searchChanges', { siteUid })).whoseSearches,
        (await world.call('site.investigation', { siteUid })).whoseSearches,
        daily[0]!.search.whoseSearches,
        weekly[0]!.whoseSearches,
      ],
      visits: [
        row.whoseVisits,
        timeline.whoseVisits,
        history.whoseVisits,
        (await world.call('site.organicTraffic', { siteUid })).whoseVisits,
        daily[0]!.traffic.whoseVisits,
        weekly[0]!.whoseVisits,
      ],
      report: data.search.note,
    };
  };
  expect(await said(checker)).toEqual({
    searches: Array(7).fill(CLICKS),
    visits: Array(6).fill(VISITS),
    report: 'Google counts this site together with others: these are the visits to all of them.',
  });
  // Nobody clicked the checker. Who visited it, Analytics doesn't tell apart.
  expect(await said(main)).toEqual({
    searches: Array(7).fill(undefined),
    visits: Array(6).fill(VISITS.replace('check.', '')),
    report: null,
  });

  // What goes to a client names no property, which can be another client's.
  const { use } = await connectedAgent(world, 'Reader', ['read']);
  const { draft } = (await use('client_brief', { site: 'checker' })).answer;
  expect(draft).toContain('Google counts this site together with others');
  // The site's own address ends in the property's name, so it is taken out first. Any such name
  // still left would give the property away.
  expect(draft.replaceAll('check.fern.example', '')).not.toContain('fern.example');
});

test('the other subdomains of a business are its own, not those of a site beside it', async () => {
  const world = await startWorld();
  const { stores } = world.service.context;
  const figures = async (slug: string, url: string) => {
    const siteUid = siteIn(stores.workspace, { slug, url, gsc_property: PROPERTY });
    activateSource(stores.gsc, siteUid, PROPERTY);
    addSearchDays(stores, siteUid, 'https://shop.fern.example', {
      ...DAYS,
      // The shop's page falls from 40 to 10 clicks on 7 November, a loss that only the site it
      // belongs to may list.
      day: (date) => ({ clicks: 10, pages: { '/': date < '2026-11-07' ? 40 : 10 } }),
    });
    // Asking waits until both sites are stored, so the main site is judged with the checker beside
    // it.
    return async () => {
      const { whoseSearches, pages } = await world.call('site.history', { siteUid });
      return [whoseSearches, pages.losses.map(({ key }) => key)];
    };
  };
  const main = await figures('fern', 'https://fern.example');
  const checker = await figures('checker', 'https://check.fern.example');
  expect(await main()).toEqual([undefined, ['https://shop.fern.example/']]);
  expect(await checker()).toEqual([CLICKS, []]);
});

test('totals, lists and verdicts agree on whose a page is, whether the other sites are in Drumel or not', async () => {
  const world = await startWorld();
  const { stores } = world.service.context;
  const figures = async (slug: string, url: string) => {
    const siteUid = siteIn(stores.workspace, { slug, url, gsc_property: PROPERTY });
    activateSource(stores.gsc, siteUid, PROPERTY);
    addSearchDays(stores, siteUid, 'https://', {
      ...DAYS,
      day: (date) => {
        // Shop and blog halve while the main page stays at 5: a day has 5 + 20 + 6 = 31 clicks
        // before 7 November and 5 + 10 + 3 = 18 from then on.
        const times = date < '2026-11-07' ? 2 : 1;
        const pages = {
          'fern.example/': 5,
          'shop.fern.example/': 10 * times,
          'blog.fern.example/': 3 * times,
        };
        return { clicks: 5 + 13 * times, pages };
      },
    });
    const { whoseSearches, pages } = await world.call('site.history', { siteUid });
    const release = { siteUid, action: 'log', label: 'New design', releaseDate: '2026-11-20' } as const;
    const { verdictCard } = await world.call('releases.manage', release);
    return [whoseSearches !== undefined, pages.losses.map(({ key }) => key), verdictCard!.postClicks];
  };
  // Only the blog is stored so far, and still the main and shop pages aren't its own. Its card
  // holds 14 days of 3 clicks, which is 42.
  expect(await figures('blog', 'https://blog.fern.example')).toEqual([
    true,
    ['https://blog.fern.example/'],
    14 * 3,
  ]);
  expect(await figures('fern', 'https://www.fern.example')).toEqual([
    true,
    ['https://shop.fern.example/'],
    14 * (5 + 10),
  ]);
});

test('a site that moved within its property is found at its new address, until that is another site’s', async () => {
  const world = await startWorld();
  const { stores } = world.service.context;
  const siteUid = siteIn(stores.workspace, {
    ...{ slug: 'book', url: 'https://book.fern.example', gsc_property: PROPERTY },
  });
  activateSource(stores.gsc, siteUid, PROPERTY);
  addSearchDays(stores, siteUid, 'https://', {
    ...DAYS,
    day: (date) => ({
      clicks: 10,
      pages: { [date < '2026-10-20' ? 'book.fern.example/' : 'bookings.fern.example/']: 10 },
    }),
  });
  const release = { siteUid, action: 'log', label: 'New design', releaseDate: '2026-11-20' } as const;
  const clicks = async () => {
    const { verdictCard } = await world.call('releases.manage', release);
    return verdictCard!.postClicks;
  };
  // 14 days of 10 clicks, all at the new address, since the move came a month before the release.
  expect(await clicks()).toBe(140);
  expect((await world.call('site.history', { siteUid })).whoseSearches).toBeUndefined();
  siteIn(stores.workspace, {
    ...{ slug: 'bookings', url: 'https://bookings.fern.example', gsc_property: PROPERTY },
  });
  // Once another site is stored at the new address, the clicks there are no longer counted for the
  // one that moved.
  expect(await clicks()).toBe(0);
});
