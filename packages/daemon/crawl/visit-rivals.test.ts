/*
 * Runs the weekly visits to competitors' pages against a simulated internet and clock, then checks
 * what is reported of them. The recorded search results name eight rivals or addresses, and the
 * hosts answer by the shared `week` counter. A first run sets baselines, and two more, a week
 * apart, find changes. History, findings and monitor are then read from those same visits, so the
 * expected counts hold only for this order of steps.
 */
import { expect, test } from 'vitest';
import { listCrawlFindings } from '#engine/storage/workspace/crawl-findings.ts';
import { insertRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { DAY_MS } from '#shared/durations.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import { weeklyRivalVisits } from './weekly-rival-visits.ts';

const WEEK = 7 * DAY_MS;

test('rivals are visited weekly where they let crawlers in, and compared between the visits that worked', async () => {
  const world = await startWorld({ dueTasks: [weeklyRivalVisits] });
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace, { url: 'https://own.example/' });
  const saw = (...results: object[]) =>
    insertRankObservations(workspace, [
      {
        siteUid,
        observedDate: new Date().toISOString().slice(0, 10),
        kind: 'serp_google',
        queryText: 'plumber',
        locationLabel: 'Perth',
        top3Competitors: results,
      },
    ]);
  const page = (title: string, rest = '') =>
    `<title>${title}</title><h1>Pipes</h1>${rest}<p>We mend pipes</p>`;
  const canonical = (query: string) => `<link rel="canonical" href="https://c.example/${query}">`;
  // The pages below read this when they are asked for, so raising it changes what the next visit
  // finds.
  let week = 0;
  // Looked up by the exact address requested. The drains page is listed without `utm_source`, so a
  // visit that kept this parameter would find no page here.
  const pages: Record<string, () => string | Response> = {
    'https://www.a.example/drains?town=perth': () => page(`Drains ${week}`),
    'https://b.example/': () => page('Same', `<!-- ${week} -->`),
    'https://c.example/': () => page('Same', canonical(`?session=secret${week}`)),
    'https://d.example/': () => (week === 1 ? new Response('', { status: 503 }) : page(`Late ${week}`)),
    'https://e.example/': () => Response.redirect('https://inside.example/'),
    'https://shut.example/': () => page('Shut'),
  };
  for (const host of ['www.a', 'b', 'c', 'd', 'e', 'shut'].map((name) => `${name}.example`)) {
    world.internet.host(host, ({ url }) => {
      if (url.endsWith('/robots.txt'))
        return new Response(host.startsWith('shut') ? 'User-agent: *\nDisallow: /' : '');
      const answer = pages[url]!();
      return typeof answer === 'string'
        ? new Response(answer, { headers: { 'content-type': 'text/html' } })
        : answer;
    });
  }
  // A private address, so the redirect from e.example can't be followed there, and the result that
  // names this host is not among the five checked.
  world.internet.leads('inside.example', '192.168.1.1');
  const drains = { url: 'https://www.a.example/drains?town=perth&utm_source=x', domain: 'www.a.example' };
  saw(
    { ...drains, rank_group: 1 },
    { url: null, domain: 'b.example', rank_group: 2 },
    { url: 'https://own.example/x', domain: 'own.example', rank_group: 3 },
    ...['c', 'd', 'e', 'shut', 'inside'].map((name) => ({ url: `https://${name}.example/` })),
  );

  const visit = async () => {
    const { result } = await world.call('runs.runDue');
    expect(result!.errors).toEqual([]);
    return [result!.competitorDiffsChecked, result!.competitorDiffsChanged];
  };
  // Five of the eight: own.example is the site itself, shut.example forbids crawlers, and
  // inside.example is private. The one that fails, e.example, still counts as checked.
  expect(await visit()).toEqual([5, 0]);
  const first = await world.call('site.competitorHistory', { siteUid });
  expect(first.pages.map(({ domain, state }) => `${domain} ${state}`).sort()).toEqual([
    'a.example baseline',
    'b.example baseline',
    'c.example baseline',
    'd.example baseline',
    'e.example unavailable',
  ]);
  // Straight after a visit nothing is due, so the run reports no count at all, rather than zero.
  expect((await world.call('runs.runDue')).result!.competitorDiffsChecked).toBeUndefined();

  for (week = 1; week <= 2; week += 1) {
    world.clock.set(new Date(Date.now() + WEEK).toISOString());
    // Recorded after the clock has moved and before the visit, so that the drains page goes from
    // position 1 to 3 between the two compared visits.
    if (week === 2) saw({ ...drains, rank_group: 3 });
    // In week 1 a and c change while d answers 503. In week 2 d is back and differs from its
    // baseline, which makes three. The new HTML comment on b never counts.
    expect(await visit()).toEqual([5, week === 1 ? 2 : 3]);
  }
  const history = await world.call('site.competitorHistory', { siteUid });
  const of = (domain: string) => history.pages.find((each) => each.domain === domain)!;
  // The query is left out of the address, and a short `variant` stands beside it. The four words
  // are the heading's one and the paragraph's three.
  expect(of('a.example')).toMatchObject({
    url: 'https://www.a.example/drains',
    variant: expect.stringMatching(/^\w{6}$/),
    state: 'changed',
    fields: ['title'],
    before: { title: 'Drains 1' },
    after: { title: 'Drains 2', wordCount: 4 },
    rankings: [
      { query: 'plumber', homepageFallback: false, before: { position: 1 }, after: { position: 3 } },
    ],
  });
  expect(of('b.example')).toMatchObject({
    state: 'review',
    fields: [],
    rankings: [{ homepageFallback: true, before: { position: null }, after: { position: null } }],
  });
  expect(of('c.example')).toMatchObject({
    state: 'changed',
    fields: ['canonical'],
    canonicalQueryChanged: true,
  });
  // The failed visit of week 1 is skipped as a side of the comparison: week 2 is held against week
  // 0.
  expect(of('d.example')).toMatchObject({
    ...{ state: 'changed', failedChecks: 1, lastStatus: 200 },
    ...{ before: { title: 'Late 0' }, after: { title: 'Late 2' } },
  });
  expect(of('e.example')).toMatchObject({
    state: 'unavailable',
    failedChecks: 3,
    lastStatus: 302,
    after: null,
  });
  expect(JSON.stringify(history)).not.toMatch(/secret|town/);
  const asked = world.internet.asked.map(({ url }) => url);
  expect(asked).not.toContain('https://shut.example/');
  const told = listCrawlFindings(workspace, siteUid, { findingKind: 'competitor_diff' });
  expect(told.map(({ page_url, severity }) => `${severity} ${page_url}`).sort()).toEqual([
    'low https://c.example/',
    'medium https://d.example/',
    'medium https://www.a.example/drains',
  ]);

  const monitor = await world.call('site.rivalMonitor', { siteUid });
  const rival = monitor.rivals.find(({ domain }) => domain === 'a.example')!;
  expect(rival).toMatchObject({
    ...{ changes: 2, omitted: 0, stale: false },
    ranks: [{ kind: 'serp_google', previous: 1, current: 3 }],
  });
  // `row` counts from one in the history's list of pages.
  expect(history.pages[rival.pages[0]!.row - 1]).toBe(of('a.example'));
  expect(monitor.rivals.map(({ domain }) => domain)).not.toContain('own.example');

  // The loop left `week` at 3, so a, c and d differ once more. No host answers for own.example,
  // yet the rivals are still compared.
  world.clock.set(new Date(Date.now() + WEEK).toISOString());
  const { result } = await world.call('crawl.run', { siteUid, checkCompetitors: true, async: false });
  expect(result).toMatchObject({ outcome: 'site_unreachable', competitorDiffsCount: 3 });
});
