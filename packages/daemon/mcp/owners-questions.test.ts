/*
 * Checks what the tools for an owner's questions say about made-up sites: what is urgent, what
 * comes first, and whether a fall in clicks may be chance. `searchedSite` writes daily search
 * figures up to `last`, with `day` giving those of each date, and an agent that may only read then
 * asks. The figures are chosen so that the cases differ in the one thing that should change the
 * answer.
 */
import { expect, test } from 'vitest';
import { startCollectionRun } from '#engine/storage/workspace/collection-runs.ts';
import { upsertLeadReceipt } from '#engine/storage/workspace/lead-receipts.ts';
import { addDays } from '#shared/calendar-day.ts';
import { connectedAgent } from '#test/support/connected-agent.ts';
import { searchedSite } from '#test/support/searched-site.ts';
import { alertKinds, nextRound, watchingWorld } from '#test/world/watching-world.ts';
import { startWorld } from '#test/world/world.ts';

test('whoever asks what is broken, what to do first or why clicks fell hears that the site is down', async () => {
  const world = await watchingWorld();
  const { stores } = world.service.context;
  const siteUid = searchedSite(stores, 'shop', { last: '2026-12-04', count: 60, day: () => ({ clicks: 5 }) });
  searchedSite(stores, 'other', { last: '2026-12-04', count: 60, day: () => ({ clicks: 5 }) });
  // The host below reads this variable at each request, so setting it to 503 later takes the shop
  // down while the other site keeps answering 200.
  let status = 200;
  for (const host of ['shop.example', 'other.example'])
    world.internet.host(
      host,
      () => new Response('Hello', { status: host === 'shop.example' ? status : 200 }),
    );
  // One round finds the site well before three find it failing, and only the shop's alert may come
  // of it.
  await nextRound(world);
  status = 503;
  for (let round = 0; round < 3; round += 1) await nextRound(world);
  expect(await alertKinds(world)).toEqual(['site_down']);
  // Belongs to no single site, so the portfolio lists it beside the sites, while the tools for one
  // site add it after that site's own troubles.
  const signIn = { site: null, kind: 'missing_auth' };
  upsertLeadReceipt(stores.workspace, {
    id: 'r-1',
    siteUid,
    receivedAt: '2026-12-01T01:00:00Z',
    channel: 'form',
  });

  const { use } = await connectedAgent(world, 'Reader', ['read']);
  const urgent = [{ site: 'shop', kind: 'site_down', title: expect.stringContaining('Not answering') }];
  // The brief must count the same open actions as the triage list does.
  const { total } = (await world.call('triage.list', { siteUid })).counts;
  const { sites, urgent: ofAll } = (await use('portfolio_brief', { sites: ['shop', 'other'] })).answer;
  expect(ofAll).toMatchObject([signIn]);
  expect(sites).toMatchObject([
    { site: 'shop', urgent, pendingActions: total, enquiries: { received: 1 } },
    { site: 'other', urgent: [] },
  ]);
  const both = { urgent: [...urgent, signIn] };
  expect((await use('next_best_action', { sites: ['shop'] })).answer).toMatchObject(both);
  expect((await use('next_best_action', { sites: ['other'] })).answer).toMatchObject({ urgent: [signIn] });
  expect((await use('explain_change', { site: 'shop' })).answer).toMatchObject(both);
  // Sites go by their slug. A display name is not found, and the refusal points to the tool that
  // looks sites up.
  expect(await use('explain_change', { site: 'The Shop' })).toMatchObject({
    isError: true,
    answer: { code: 'not_found', next: expect.stringContaining('sites_find') },
  });
});

const CAN_BE_CHANCE = 'Such a change can come by chance or with the season.';

test.each([
  { fell: 'in Christmas week', endDate: '2025-12-28', isSaid: true },
  { fell: 'in May, as the year before', endDate: '2026-05-31', isSaid: true },
  { fell: 'in August, as never before', endDate: '2026-08-30', isSaid: false },
])('a client whose clicks fell $fell reads whether that can be chance: $isSaid', async (week) => {
  const world = await startWorld();
  // Each date ends a week of seven quiet days: 2025-12-28 covers 22 to 28 December. 2025-06-01 is
  // 364 days before 2026-05-31, so May was quiet the year before too, while August has no such
  // forerunner.
  const quiet = ['2025-12-28', '2025-06-01', '2026-05-31', '2026-08-30'];
  const isQuiet = (date: string) => quiet.some((end) => date <= end && date > addDays(end, -7));
  // 700 days reach back to 4 January 2025, which gives May and August a year before to compare
  // with, but not Christmas week.
  searchedSite(world.service.context.stores, 'shop', {
    last: '2026-12-04',
    count: 700,
    day: (date) => ({ clicks: isQuiet(date) ? 25 : 58 }),
  });
  const { use } = await connectedAgent(world, 'Reader', ['read']);
  const { endDate, isSaid } = week;
  const { draft } = (await use('client_brief', { site: 'shop', days: 7, endDate })).answer;
  // Seven days of 58 clicks make 406, and seven of 25 make 175, the same in all three cases.
  expect(draft).toContain('Google clicks fell: 406 to 175');
  expect(draft.includes(CAN_BE_CHANCE)).toBe(isSaid);
});

test.each([
  ['its main search fell', 5, {}, false],
  ['its main search fell since', 5, { endDate: '2026-11-06' }, true],
  ['no search fell', 1, {}, true],
])(
  'a client whose clicks fell a little while %s reads whether that can be chance',
  async (_what, place, days, isSaid) => {
    const world = await startWorld();
    searchedSite(world.service.context.stores, 'shop', {
      ...{ last: '2026-12-04', count: 90 },
      // Three stretches: up to 9 October, 28 days up to 6 November, and 28 days up to 4 December.
      // Clicks fall from 38 to 28 to 20 a day, but only the last stretch moves the search from
      // position 1 to `place`. An endDate of 6 November leaves that out, so chance is possible
      // again.
      day: (date) => {
        const [clicks, found, position] =
          date > '2026-11-06' ? [20, 10, place] : date > '2026-10-09' ? [28, 20, 1] : [38, 20, 1];
        // The search's own clicks halve in the last stretch whatever `place` is. The first and
        // third case therefore differ in position alone, and that decides.
        const pair = { query: 'removalists', path: '/', clicks: found, impressions: 100, position };
        return { clicks, pages: { '/': clicks }, pairs: [pair] };
      },
    });
    const { use } = await connectedAgent(world, 'Reader', ['read']);
    const { draft } = (await use('client_brief', { site: 'shop', ...days })).answer;
    expect(draft).toContain('Google clicks fell');
    expect(draft.includes(CAN_BE_CHANCE)).toBe(isSaid);
  },
);

test('a home page that answers with an error is never put down to chance in an update for a client', async () => {
  const world = await startWorld();
  const { stores } = world.service.context;
  // Clicks are level at 9 a day, so the error stored by the audit below is the only bad news there
  // is.
  const siteUid = searchedSite(stores, 'shop', { last: '2026-12-04', count: 60, day: () => ({ clicks: 9 }) });
  startCollectionRun(stores.workspace, {
    ...{ siteUid, runKind: 'full_audit', startedAt: '2026-12-03T00:00:00Z', summary: { httpStatus: 503 } },
  });
  const { use } = await connectedAgent(world, 'Reader', ['read']);
  const { draft } = (await use('client_brief', { site: 'shop' })).answer;
  expect(draft).toContain('Home page returned an error');
  expect(draft).not.toContain(CAN_BE_CHANCE);
});

test('what may be chance is told in the weekly review, and drafts no Work Order', async () => {
  const world = await startWorld();
  // Gives the path that the review puts first and the addresses in its draft, or null where it
  // drafts nothing. `use` is declared further down, which works because this is first called after
  // it.
  const drafted = async (slug: string, clicksOn: (date: string) => number) => {
    searchedSite(world.service.context.stores, slug, {
      last: '2026-12-04',
      count: 60,
      day: (date) => ({ clicks: clicksOn(date), pages: { '/prices': clicksOn(date) } }),
    });
    const { first, draft } = (await use('weekly_review', { sites: [slug] })).answer;
    return [first.path, draft?.targetUrls ?? null];
  };
  const { use } = await connectedAgent(world, 'Reader', ['read']);
  // From 28 November a week brings 14 clicks instead of 21, too few to tell from chance. The
  // second site falls from 280 to 70 a week, which is worth a Work Order.
  expect(await drafted('few', (date) => (date < '2026-11-28' ? 3 : 2))).toEqual(['/prices', null]);
  expect(
    await drafted('many', (date) => (date < '2026-11-14' ? 100 : date < '2026-11-28' ? 40 : 10)),
  ).toEqual(['/prices', ['https://many.example/prices']]);
});

test('a page that Google dropped is put before one that lost more clicks by chance, on whatever site', async () => {
  const world = await startWorld();
  const site = (slug: string, pages: (isLatestWeek: boolean) => Record<string, number>) =>
    searchedSite(world.service.context.stores, slug, {
      ...{ last: '2026-12-04', count: 60 },
      day: (date) => ({ pages: pages(date > '2026-11-27') }),
    });
  // The home page loses 49 clicks in the latest week, 280 to 231, and `/prices` on the other site
  // only 14. But `/prices` is missing from that week altogether, since spreading `false` adds no
  // key, and this counts for more than the larger loss.
  site('chance', (isLatestWeek) => ({ '/': isLatestWeek ? 33 : 40 }));
  site('dropped', (isLatestWeek) => ({ '/': 9, ...(!isLatestWeek && { '/prices': 2 }) }));
  const { use } = await connectedAgent(world, 'Reader', ['read']);
  for (const tool of ['next_best_action', 'weekly_review']) {
    const { first } = (await use(tool, { sites: ['chance', 'dropped'] })).answer;
    expect(first).toMatchObject({ slug: 'dropped', path: '/prices', state: 'watch' });
  }
});

test('a page is understood as people name it', async () => {
  const world = await startWorld();
  searchedSite(world.service.context.stores, 'shop', {
    last: '2026-12-04',
    count: 60,
    // From 7 November to 4 December are 28 days of 2 clicks, hence the 56 expected below.
    day: (date) => ({ clicks: 9, pages: { '/hot-water': date < '2026-11-07' ? 9 : 2 } }),
  });
  const { use } = await connectedAgent(world, 'Reader', ['read']);
  for (const page of [
    'hot-water',
    '/hot-water',
    'shop.example/hot-water',
    'https://www.shop.example/hot-water',
  ]) {
    const watched = await use('opportunity_watch', { site: 'shop', path: page });
    expect(watched.answer.review).toMatchObject({ path: '/hot-water', longer: { postClicks: 56 } });
    const { pages } = (await use('investigate_search', { site: 'shop', exactPaths: [page] })).answer;
    expect(pages).toMatchObject([{ key: 'https://shop.example/hot-water', current: { clicks: 56 } }]);
  }
  // An address on another host is refused by name and not cut down to its path, which would
  // quietly give the shop's home page.
  expect(await use('opportunity_watch', { site: 'shop', path: 'https://other.example/' })).toMatchObject({
    isError: true,
    answer: { message: '“https://other.example/” is no page of shop.example.' },
  });
});
