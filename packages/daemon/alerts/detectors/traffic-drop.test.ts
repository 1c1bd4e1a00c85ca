import { expect, test } from 'vitest';
import { activateSource, markBackfillComplete } from '#engine/storage/warehouse/sources.ts';
import type { AlertRow } from '#engine/storage/workspace/alerts.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { dayNumber } from '#shared/timeline/day-numbers.ts';
import { collectedSite } from '#test/judgements/collected-site.ts';
import { addSearchDays } from '#test/support/searched-site.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { everyDay } from '#test/world/google/search-console.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { addSite, alertKinds, SOON } from '#test/world/watching-world.ts';
import { startWorld } from '#test/world/world.ts';
import { collectFigures } from '../../collect/collect-figures.ts';
import { alertRounds } from '../alert-checks.ts';
import { trafficPages } from '../traffic-pages.ts';
import { trafficDrop } from './traffic-drop.ts';

test.each([
  ['a site that Google is leading over to its new address has lost nothing', 0, false],
  ['nor has one with a neighbour in its property', 20, false],
  ['but a site has lost what goes to a new client', 0, true],
])('%s', async (_, besides, isClients) => {
  const { context } = (await startWorld()).service;
  const { gsc, workspace } = context.stores;
  const property = 'sc-domain:fern.example';
  const siteUid = siteIn(workspace, { url: 'https://old.fern.example', gsc_property: property });
  if (isClients) siteIn(workspace, { url: 'https://new.fern.example' });
  activateSource(gsc, siteUid, property);
  addSearchDays(context.stores, siteUid, 'https://', {
    last: '2026-12-05',
    count: 120,
    day: (date) => {
      const moved = 2 * Math.max(0, dayNumber(date) - dayNumber('2026-11-13'));
      const pages = { 'old.fern.example/': 60 - moved, 'new.fern.example/': moved };
      return { clicks: 60 + besides, pages: { ...pages, 'shop.fern.example/': besides } };
    },
  });
  const { conditions } = trafficDrop.judge(context, getSite(workspace, siteUid)!, []);
  expect(conditions).toHaveLength(isClients ? 1 : 0);
});

test.each([
  ['most clicks is told', { times: 0.1, shown: 0.1 }, [{ severity: 'high' }]],
  ['impressions alone, as when programs stop reading results, is not', { times: 1, shown: 0.1 }, []],
])('a loss of %s', async (_what, change, told) => {
  const { context } = (await startWorld()).service;
  const siteUid = collectedSite(
    context.stores,
    {
      ...{ slug: 'fern', kind: 'trade', clicks: 40, pages: { '/': 1 } },
      changes: [{ from: '2026-11-29', ...change }],
    },
    { first: '2026-08-01', last: '2026-12-05' },
  );
  const site = getSite(context.stores.workspace, siteUid)!;
  // Earlier versions told of either.
  const evidence = { startDate: '2026-12-02', endDate: '2026-12-04', drops: [{ metric: 'impressions' }] };
  for (const open of [[], [{ severity: 'medium', evidence_json: JSON.stringify(evidence) } as AlertRow]]) {
    expect(trafficDrop.judge(context, site, open).conditions).toMatchObject(told);
  }
});

test.each([
  ['ends where these show that a busy season was over', 15, 0],
  ['goes on where these were as good', 60, 1],
])('an alert from before the earlier days were loaded %s', async (_, before, left) => {
  const { service, clock } = await startWorld();
  const { context } = service;
  const { gsc, workspace } = context.stores;
  const property = 'sc-domain:fern.example';
  const siteUid = siteIn(workspace, { url: 'https://fern.example', gsc_property: property });
  const { source } = activateSource(gsc, siteUid, property);
  const load = (last: string, count: number) =>
    addSearchDays(context.stores, siteUid, 'https://fern.example', {
      last,
      count,
      day: (date) => {
        if (date > '2026-11-28') return { clicks: 15 };
        return { clicks: date > '2026-06-20' ? 60 : before };
      },
    });
  const judge = (open: AlertRow[]) => trafficDrop.judge(context, getSite(workspace, siteUid)!, open);
  load('2026-12-05', 56);
  const [found] = judge([]).conditions;
  const open = { opened_at: isoUtcNow(), evidence_json: JSON.stringify(found!.evidence) };
  // By now the last weeks are all as low.
  await clock.sleep(70 * DAY_MS);
  load('2027-02-13', 480);
  markBackfillComplete(gsc, source!.source_id);
  expect(judge([open as AlertRow]).conditions).toHaveLength(left);
});

test('the only site of a workspace has its alert within a fortnight after Google has dropped it', async () => {
  const world = await startWorld({ dueTasks: [collectFigures, alertRounds] });
  await signInToGoogle(world);
  const search = { query: 'fern', page: 'https://fern.example/', clicks: 12, impressions: 90, position: 3 };
  const searches = everyDay('2026-09-01', '2026-12-08', [search]);
  world.google.searchConsole.properties.push({ siteUrl: 'sc-domain:fern.example', searches });
  const siteUid = await addSite(world, 'fern');
  await world.call('sites.update', { siteUid, gscProperty: 'sc-domain:fern.example' });
  while (new Date().toISOString() < '2026-12-21') {
    await world.clock.sleep(12 * HOUR_MS);
    await world.clock.advance(MINUTE_MS);
    await expect.poll(() => world.service.context.jobs.active(), SOON).toEqual([]);
  }
  expect(await alertKinds(world)).toContain('traffic_drop');
});

test.each([
  ['fern.example/', 8, /^Clicks down 87%.* 24 clicks .* 180 .*Only its own pages/],
  // The property as a whole hardly lost anything.
  ['check.fern.example/', 0, /^Clicks down 100%.* 0 clicks .* 45 .*Only its own pages/],
] as const)(
  'of two sites in one property, the one whose pages lost clicks has the alert: %s',
  async (lost, left, told) => {
    const world = await startWorld();
    const { context } = world.service;
    const { gsc, workspace } = context.stores;
    const property = 'sc-domain:fern.example';
    const found = ['https://fern.example', 'https://check.fern.example'].map((url, index) => {
      const siteUid = siteIn(workspace, { slug: `site-${index}`, url, gsc_property: property });
      activateSource(gsc, siteUid, property);
      addSearchDays(context.stores, siteUid, 'https://', {
        last: '2026-12-05',
        count: 70,
        day: (date) => {
          const pages = { 'fern.example/': 60, 'check.fern.example/': 15 };
          if (date > '2026-12-02') pages[lost] = left;
          return { clicks: pages['fern.example/'] + pages['check.fern.example/'], pages };
        },
      });
      return siteUid;
    });
    const judged = found.map((siteUid) => {
      const site = getSite(workspace, siteUid)!;
      const { conditions } = trafficDrop.judge(context, site, []);
      const pages = trafficPages(context, site).map(({ url }) => url);
      return [conditions.map(({ headline, summary }) => `${headline}. ${summary}`), pages];
    });
    expect(judged).toEqual(
      (['fern.example/', 'check.fern.example/'] as const).map((own) => [
        own === lost ? [expect.stringMatching(told)] : [],
        [`https://${own}`],
      ]),
    );
  },
);
