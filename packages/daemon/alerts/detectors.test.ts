/*
 * Runs the alert detectors in a whole test world, with made-up hosts, a clock that the tests move
 * and search data written straight into the stores. Each test sets up its sites, lets rounds pass
 * and reads the alerts back through the service's own calls. `searches` supplies the clicks,
 * `looks` lets enough rounds pass for two looks at each site, and `raised` sums up what is open.
 * The order matters: a change counts only against the sound state that earlier rounds have seen.
 */
import { expect, test } from 'vitest';
import { run } from '#engine/storage/query.ts';
import { replaceDayBundle } from '#engine/storage/warehouse/day-bundle.ts';
import { activateSource, getCurrentSource } from '#engine/storage/warehouse/sources.ts';
import { saveSiteCertificate } from '#engine/storage/workspace/site-certificates.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { addSite, nextRound, SOON, watchingWorld } from '#test/world/watching-world.ts';
import type { World } from '#test/world/world.ts';

const LAST_DAY = '2026-12-05';

/** The paths of a site, with what they answer: a text, a status or an address to go to. */
type Pages = Record<string, string | number>;

/**
 * The same address is repeated, so the sizes in the cases are numbers of entries: from 20, a fall
 * to 15 raises nothing and one to 8 raises `sitemap_collapsed`.
 */
const sitemap = (pages: number) =>
  `<urlset>${'<url><loc>https://a.example/</loc></url>'.repeat(pages)}</urlset>`;
/**
 * The last line names the sitemap. The case `unnamed` leaves it out and still expects its sitemap
 * to be judged.
 */
const robots = (rules: string) => `User-agent: *\n${rules}\nSitemap: /sitemap.xml`;

/**
 * The state in which all the sites start and to which some return. `/menu` is the page that earns
 * the clicks, and the rule for `/admin` doesn't touch it.
 */
const SOUND: Pages = {
  '/': 'Welcome',
  '/menu': 'Menu',
  '/robots.txt': robots('Disallow: /admin'),
  '/sitemap.xml': sitemap(20),
};

/** What changes on a site, and which alerts that raises. */
const CHANGES: Record<string, { changed: Pages; raises: string[] }> = {
  same: { changed: { '/robots.txt': robots('Disallow: /login'), '/sitemap.xml': sitemap(15) }, raises: [] },
  shy: { changed: { '/robots.txt': 403, '/sitemap.xml': 403, '/menu': 403 }, raises: [] },
  silent: { changed: { '/robots.txt': 500 }, raises: ['robots_unreachable'] },
  without: { changed: { '/robots.txt': 404 }, raises: ['robots_removed'] },
  closed: { changed: { '/robots.txt': robots('Disallow: /') }, raises: ['robots_disallow_all'] },
  blocked: { changed: { '/robots.txt': robots('Disallow: /menu') }, raises: ['robots_blocks_pages'] },
  unmapped: { changed: { '/sitemap.xml': 404 }, raises: ['sitemap_missing'] },
  stuck: { changed: { '/sitemap.xml': 503 }, raises: ['sitemap_unreachable'] },
  broken: { changed: { '/sitemap.xml': '<html>Oops</html>' }, raises: ['sitemap_invalid'] },
  shrunk: { changed: { '/sitemap.xml': sitemap(8) }, raises: ['sitemap_collapsed'] },
  unnamed: {
    changed: { '/robots.txt': 'User-agent: *', '/sitemap.xml': 'Oops' },
    raises: ['sitemap_invalid'],
  },
  gone: { changed: { '/menu': 410 }, raises: ['dead_url'] },
  home: { changed: { '/menu': 'https://home.example/' }, raises: ['dead_url'] },
};

test('files and pages that changed raise alerts once two looks have shown it, until the owner accepts it', async () => {
  const world = await watchingWorld();
  const sites = new Map<string, Pages>();
  for (const name of Object.keys(CHANGES)) {
    // Each site needs its own copy, since the pages are changed in place later and a shared object
    // would change all the sites at once. The handler below looks the page up on each request, so
    // it serves such changes without being set up again.
    sites.set(name, { ...SOUND });
    world.internet.host(`${name}.example`, ({ url }) => answer(sites.get(name)![new URL(url).pathname]));
    const siteUid = await addSite(world, name);
    // Without clicks on `/menu`, the detector of dead pages would have no page to look at.
    searches(world, siteUid, name, datesBetween(addDays(LAST_DAY, -27), LAST_DAY), () => 4);
  }
  await world.call('runs.snapshot');
  await looks(world);
  // The first looks find everything sound, so whatever is raised later comes from the change.
  expect(await raised(world)).toEqual({});
  // Within the hour, since many computers are on for no longer.
  expect(world.internet.asked.filter(({ url }) => url.endsWith('/menu'))).toHaveLength(sites.size);

  // Only the changed paths are laid over the sound ones; the rest of the site goes on answering as
  // before.
  for (const [name, { changed }] of Object.entries(CHANGES)) Object.assign(sites.get(name)!, changed);
  // Pages are looked at once a day.
  await world.clock.sleep(23 * HOUR_MS);
  await nextRound(world);
  // A single round can't have shown a change twice, so nothing may be open yet.
  expect(await raised(world)).toEqual({});
  await looks(world);
  // Sites that should stay quiet are left out, because `raised` has no entry for a site without
  // alerts.
  const expected = Object.entries(CHANGES).filter(([, { raises }]) => raises.length > 0);
  expect(await raised(world)).toEqual(
    Object.fromEntries(expected.map(([name, { raises }]) => [name, raises])),
  );

  const { alerts } = await world.call('alerts.list', { state: 'open' });
  for (const { inboxKey, siteUid, siteSlug } of alerts) {
    if (siteSlug !== 'blocked' && siteSlug !== 'shrunk' && siteSlug !== 'without') continue;
    // The decision is written straight into the table, under the alert's own inbox key, for three
    // of the sites.
    run(
      world.service.context.stores.workspace.db,
      `INSERT INTO inbox_decisions (entry_key, site_uid, kind, decision, severity, decided_at)
       VALUES (:inboxKey, :siteUid, 'site_down', 'dismissed', 'high', '2026-12-10T00:00:00Z')`,
      { inboxKey, siteUid },
    );
  }
  // Others are as they were before.
  Object.assign(sites.get('closed')!, SOUND);
  Object.assign(sites.get('gone')!, SOUND);
  await looks(world, 7 * HOUR_MS);
  // Six of the eleven alerts remain: `blocked`, `shrunk` and `without` were accepted, `closed` and
  // `gone` were put right. Both sides are sorted, so the order of the sites doesn't matter.
  expect(Object.keys(await raised(world)).toSorted()).toEqual(
    ['broken', 'home', 'silent', 'stuck', 'unmapped', 'unnamed'].toSorted(),
  );
});

// The certificate lives 91 days, a quarter of which is more than 14 days, so the two weeks decide:
// it is `medium` from 6 December and `high` from 13 December, when 7 days are left.
test('a certificate is told of two weeks before its end, urgently in the last, and once it has ended', async () => {
  const world = await watchingWorld();
  const siteUid = await addSite(world, 'shop');
  const answering = () => new Response('');
  world.internet.host('shop.example', answering);
  const stateOnceSeen = async () => {
    // The sighting has to be of the present moment. After the six days of sleep, the earlier one
    // would be older than the three days for which a certificate counts as seen.
    const seen = { host: 'shop.example', issuer: null, fingerprint: 'AA', seenAt: isoUtcNow() };
    const life = { notBefore: '2026-09-20T00:00:00Z', notAfter: '2026-12-20T00:00:00Z' };
    saveSiteCertificate(world.service.context.stores.workspace, { siteUid, ...seen, ...life });
    return state();
  };
  const state = async () => {
    await nextRound(world);
    const { alerts } = await world.call('alerts.list', { siteUid, state: 'open' });
    return alerts.map(({ kind, severity }) => `${kind} ${severity}`);
  };
  // The severities in the digest's list of what needs a decision, which a dismissal empties while
  // the alert's cause goes on.
  const waiting = async () =>
    (await world.call('alerts.digest', {})).needsDecision.map(({ severity }) => severity);
  expect(await stateOnceSeen()).toEqual(['certificate_expiring medium']);
  expect(await waiting()).toEqual(['medium']);
  await world.call('inbox.dismiss', { key: `alert:certificate_expiring:${siteUid}:shop.example` });
  expect(await waiting()).toEqual([]);
  await world.clock.sleep(6 * DAY_MS);
  expect(await stateOnceSeen()).toEqual(['certificate_expiring high']);
  // The dismissal was of a `medium` alert; now that it is `high`, it waits for a decision again.
  expect(await waiting()).toEqual(['high']);
  expect(world.notifier.shown.map(({ title }) => title)).toContain('Certificate expiring: shop');

  // One cause, one alert: browsers turn away from the site, but it isn't down.
  world.internet.host('shop.example', answering, { notAfter: new Date('2020-04-01') });
  // These rounds leave time for a second alert, such as one for a site that is down, to appear
  // beside the certificate's. The check after them expects just the one.
  for (let round = 0; round < 3; round += 1) await state();
  expect(await state()).toEqual(['certificate_expired high']);
  // Setting the host up again without an end date takes the expired certificate away, and one
  // round is enough to close the alert.
  world.internet.host('shop.example', answering);
  expect(await state()).toEqual([]);
});

// The columns are the clicks by day, the last day with data, the detector's status and the
// severities. Days are compared as text, which works because ISO dates sort by time. From 30
// clicks a day, three days at 8 are `high` and three at 15 are `medium`, but a single day at 5
// raises nothing. Neither does a fall from 2 to 1, while two weeks without a click after one a day
// do. Data that ends on 20 November is too old to judge.
test.each([
  ['as usual', () => 30, '2026-12-05', 'ran', []],
  ['fewer on one day', (day: string) => (day === '2026-12-05' ? 5 : 30), '2026-12-05', 'ran', []],
  ['a quarter of it', (day: string) => (day > '2026-12-02' ? 8 : 30), '2026-12-05', 'ran', ['high']],
  ['half of it', (day: string) => (day > '2026-12-02' ? 15 : 30), '2026-12-05', 'ran', ['medium']],
  ['half of very little', (day: string) => (day > '2026-12-02' ? 1 : 2), '2026-12-05', 'ran', []],
  ['one a day, then none', (day: string) => (day > '2026-11-21' ? 0 : 1), '2026-12-05', 'ran', ['high']],
  ['nothing for weeks', () => 30, '2026-11-20', 'cannot_run', []],
])('searches that brought %s', async (_case, clicks, last, status, severities) => {
  const world = await watchingWorld();
  const siteUid = await addSite(world, 'shop');
  world.internet.host('shop.example', () => new Response(''));
  // The history is counted back from `last`, so the stale case has as many days as the others and
  // differs only in where they end.
  searches(world, siteUid, 'shop', datesBetween(addDays(last, -62), last), clicks);
  await nextRound(world);
  const { alerts, detectors } = await world.call('alerts.list', { siteUid });
  // The detector's place in the list is part of what is checked here.
  expect(detectors[1]).toMatchObject({ detector: 'traffic_drop', status });
  expect(alerts.map(({ kind, severity }) => [kind, severity])).toEqual(
    severities.map((severity) => ['traffic_drop', severity]),
  );
});

test("clicks that went over to https are told as such, until the owner chooses that address's property", async () => {
  const world = await watchingWorld();
  const siteUid = await addSite(world, 'shop');
  world.internet.host('shop.example', () => new Response(''));
  const dates = datesBetween('2026-10-04', '2026-12-05');
  // The property covers addresses with http alone, so its clicks stop on 3 December, as they would
  // when visitors arrive over https instead.
  searches(world, siteUid, 'shop', dates, (day) => (day > '2026-12-02' ? 0 : 30), 'http://shop.example/');
  await nextRound(world);
  const { alerts } = await world.call('alerts.list', { siteUid, state: 'open' });
  expect(alerts).toMatchObject([
    { summary: expect.stringContaining("doesn't count https://shop.example, where the site answers") },
  ]);
  await world.call('sites.update', { siteUid, gscProperty: 'https://shop.example/' });
  const { gsc } = world.service.context.stores;
  // The new source may become current only after the call has returned. A round before that would
  // still judge the old property.
  await expect.poll(() => getCurrentSource(gsc, siteUid)?.property, SOON).toBe('https://shop.example/');
  await nextRound(world);
  // No days are written for the new property, and the alert closes all the same.
  expect((await world.call('alerts.list', { siteUid, state: 'open' })).alerts).toEqual([]);
});

/**
 * Turns an entry of `Pages` into a response: a number is a status, a missing path is a 404, a text
 * that begins with "https:" is a permanent redirect there, and any other text is the page itself.
 */
function answer(page: string | number | undefined): Response {
  if (typeof page === 'number' || page === undefined) return new Response('', { status: page ?? 404 });
  return page.startsWith('https:') ? Response.redirect(page, 301) : new Response(page);
}

/**
 * Gives a site its search property and one final day of data for each date, past any real import.
 * The default is a domain property, which covers http and https alike.
 */
function searches(
  { service }: World,
  siteUid: string,
  name: string,
  dates: string[],
  clicks: (day: string) => number,
  property = `sc-domain:${name}.example`,
): void {
  const { gsc, workspace } = service.context.stores;
  run(workspace.db, 'UPDATE sites SET gsc_property = :property WHERE site_uid = :siteUid', {
    property,
    siteUid,
  });
  activateSource(gsc, siteUid, property);
  for (const date of dates) {
    // The same row serves as the site's total and as that of its one page, so `/menu` earns all
    // the clicks. A day with 0 clicks is still written, which makes it a known day without clicks
    // and not a gap in the data.
    const row = { clicks: clicks(date), impressions: 10 * clicks(date), position: 5 };
    replaceDayBundle(gsc, {
      siteUid,
      date,
      dataState: 'final',
      propertyAnchor: { filterScope: 'unfiltered', row },
      pages: { rows: [{ page: `https://${name}.example/menu`, ...row }] },
    });
  }
}

/** Lets every site have two looks at its files, a few sites a round. */
async function looks(world: World, first = 15 * MINUTE_MS): Promise<void> {
  // Nine rounds in all. Only the wait before the first can be chosen, for tests that need more
  // time to pass before the next look.
  await nextRound(world, first);
  for (let round = 0; round < 8; round += 1) await nextRound(world);
}

/** The kinds of open alerts, by site. */
async function raised({ call }: World): Promise<Record<string, string[]>> {
  const { alerts } = await call('alerts.list', { state: 'open' });
  // A site without open alerts gets no group, so an empty object means that nothing is open
  // anywhere.
  const bySite = Map.groupBy(alerts, ({ siteSlug }) => siteSlug!);
  return Object.fromEntries([...bySite].map(([slug, own]) => [slug, own.map(({ kind }) => kind)]));
}
