/*
 * Checks the rules of the portfolio model on small invented sites: ordering, filtering, comparing
 * two periods of clicks, and choosing the next step. Helpers build rows that carry little more
 * than what a case depends on, and clicks are mostly the same on each day of a period, so that
 * expected totals are plain multiplications. The priority tests first run `comparePortfolio` and
 * hand its result to `portfolioPriorities`, so their expected reasons rest on both. A site's name
 * is its uid unless a case sets it, which makes ties fall in alphabetical order of the uids.
 */
import { describe, expect, test } from 'vitest';
import type { GscCoverage, PortfolioRow } from '#bridge/records/portfolio-row.ts';
import type { SiteHealth } from '#shared/daemon-registry/outputs/site-health.ts';
import { comparePortfolio, largestChanges } from './compare-portfolio.ts';
import { portfolioPriorities } from './portfolio-priorities.ts';
import { DEFAULT_VIEW, nextSort, type PortfolioSort, type PortfolioView } from './portfolio-view.ts';
import { type HealthByUid, selectPortfolio } from './select-portfolio.ts';
import { sortPortfolio } from './sort-portfolio.ts';

/**
 * Has no daily trend, so such a site can be compared only by its 28-day totals, and not even by
 * those once another site in the list has a trend. `part` is spread last so that a case can
 * replace any default.
 */
function row(uid: string, part: Partial<PortfolioRow> = {}): PortfolioRow {
  return {
    site_uid: uid,
    slug: uid,
    name: uid,
    domain: `${uid}.example`,
    client_group: 'local_client',
    tags: [],
    gsc_clicks_28d: null,
    gsc_clicks_prev_28d: null,
    has_active_freeze: false,
    active_freeze_until: null,
    pending_actions: 0,
    gsc_coverage: null,
    ...part,
  } as PortfolioRow;
}

/** A site with so many clicks on each day of the last four weeks, and so many on each day of the four before */
function searched(uid: string, latest: number, previous = latest, part: Partial<PortfolioRow> = {}) {
  // Index 0 is the oldest day. A comparison over 7 days reads only the last 14 entries, which all
  // hold `latest`: 4 clicks after 5 is a loss of 28 over 28 days, but no change over 7. Each call
  // makes its own array, so a test can punch holes in one site without touching another.
  const clicks = Array.from({ length: 56 }, (_, day) => (day < 28 ? previous : latest));
  return row(uid, { gsc_property_trend: { through: '2026-12-06', clicks }, ...part });
}

/**
 * Sites given the same property compete for it, as its clicks count once. An unfiltered scope goes
 * before one narrowed to a country.
 */
function covered(property: string, filterScope = 'unfiltered'): Pick<PortfolioRow, 'gsc_coverage'> {
  return { gsc_coverage: { state: 'collected', property, filterScope } as GscCoverage };
}

const uids = (rows: readonly { site_uid: string }[]) => rows.map(({ site_uid }) => site_uid).join(' ');
/**
 * The empty lists are needed because the priority code searches `checks` and `problems` without
 * asking whether they exist. A uid that isn't named here has no entry in the map at all.
 */
function healthOf(states: Record<string, Partial<SiteHealth>>): HealthByUid {
  const sites = Object.entries(states);
  return new Map(sites.map(([uid, health]) => [uid, { checks: [], problems: [], ...health } as never]));
}

describe('the order', () => {
  test.each([
    ['clicks', 'descending', 'ascending'],
    ['site', 'ascending', 'descending'],
    ['health', 'ascending', null],
  ] as const)('%s goes from %s to %s, and away', (column, first, second) => {
    // Starts from a sort by another column, so the first press has to choose the column's own
    // first direction instead of turning the old one round.
    const pressed = [nextSort({ column: 'spend', direction: 'descending' }, column)];
    for (let press = 0; press < 2; press++) pressed.push(nextSort(pressed.at(-1)!, column));
    // Three presses in all. Clicks go descending, ascending, none. Health has no second direction,
    // so its second press takes the order away and the third begins again with ascending.
    expect(pressed.map((sort) => sort?.direction ?? null)).toEqual([
      first,
      second,
      second === null ? first : null,
    ]);
  });

  // Names mix case, accents and numbers, so that a plain comparison of characters would fail:
  // "shop 2" must come before "Shop 10", and "Älter" before "Bar". The figures cover a rise from
  // zero, zero in both periods, a loss, and one or both periods missing.
  const sites = [
    row('unknown', { name: 'Shop 10' }),
    row('new', { name: 'shop 2', gsc_clicks_prev_28d: 0, gsc_clicks_28d: 5 }),
    row('newer', { name: 'Älter', gsc_clicks_prev_28d: 0, gsc_clicks_28d: 9 }),
    row('none', { name: 'Zoo', gsc_clicks_prev_28d: 0, gsc_clicks_28d: 0 }),
    row('lost', { name: 'Bar', gsc_clicks_prev_28d: 10, gsc_clicks_28d: 4 }),
    row('half', { name: 'Café', gsc_clicks_28d: 7 }),
  ];
  // Sites without the figure stay last in both directions. By change, the two that rose from zero
  // stand together in the order they were given, although one gained 5 and the other 9. Without
  // any health known, that order leaves the list as it was.
  test.each<[PortfolioSort, string]>([
    [{ column: 'clicks', direction: 'descending' }, 'newer half new lost none unknown'],
    [{ column: 'clicks', direction: 'ascending' }, 'none lost new half newer unknown'],
    [{ column: 'change', direction: 'descending' }, 'new newer none lost unknown half'],
    [{ column: 'change', direction: 'ascending' }, 'lost none new newer unknown half'],
    [{ column: 'site', direction: 'ascending' }, 'newer lost half new unknown none'],
    [{ column: 'health', direction: 'ascending' }, uids(sites)],
  ])('by %o', (sort, order) => {
    expect(uids(sortPortfolio(sites, sort))).toBe(order);
  });
});

test('filters find whole tags and parts of names, and count every state whichever is chosen', () => {
  const sites = [
    row('tidewell', { tags: ['Trades', 'Retainer'] }),
    row('marlow', { tags: ['Trade'], domain: 'marlow-dental.example' }),
    row('roster', { client_group: 'own_app' }),
  ];
  const health = healthOf({ tidewell: { state: 'ok' }, marlow: { state: 'stopped' } });
  const select = (view: Partial<PortfolioView>, known = health) =>
    selectPortfolio(sites, { ...DEFAULT_VIEW, ...view }, known);

  expect(uids(select({ search: '  DENTAL ' }).rows)).toBe('marlow');
  // Spaces and case don't matter, but the tag must match whole: "trade" finds "Trade" and not
  // "Trades".
  expect(uids(select({ tag: ' trade' }).rows)).toBe('marlow');
  // The tag leaves one site, yet the group still counts both of its own.
  expect(select({ group: 'local_client', tag: 'trades' }).groupCount).toBe(2);
  // The counts go on showing the stopped and the unknown site while only healthy ones are listed,
  // so the choice of health must be applied after counting.
  expect(select({ health: 'ok' })).toMatchObject({
    rows: [{ site_uid: 'tidewell' }],
    counts: { ok: 1, stopped: 1, attention: 0, unknown: 1 },
  });
  // With no health at all, each of the three sites counts as unknown rather than as healthy.
  expect(select({ health: 'stopped' }, new Map())).toMatchObject({ rows: [], counts: { unknown: 3 } });
});

describe('the comparison', () => {
  test('adds up each property once, over whole periods that end on one day', () => {
    const holed = searched('holed', 5);
    // Empties days 44 and 45, which fall in the latest four weeks and also in the week before the
    // last.
    holed.gsc_property_trend!.clicks.fill(null, 44, 46);
    const sites = [
      searched('narrow', 1, 1, covered('sc-domain:one.example', 'country:aus')),
      searched('wide', 3, 2, covered('SC-domain:One.example')),
      searched('b', 10, 20, covered('https://b.example/')),
      holed,
      {
        ...searched('late', 9),
        gsc_property_trend: { ...searched('late', 9).gsc_property_trend!, through: '2026-12-05' },
      },
      row('unlinked'),
    ];
    // Only "wide" and "b" count: 3 + 10 = 13 clicks a day now, 2 + 20 = 22 before. "narrow" has
    // the same property as "wide" once case is evened out, and is given first to show that scope
    // decides and not position. Being left out, it doesn't affect the scope in words either.
    const month = comparePortfolio(sites, 28);
    expect(month).toMatchObject({
      through: '2026-12-06',
      current: 13 * 28,
      previous: 22 * 28,
      scope: 'All countries',
    });
    expect(month.series).toEqual([...Array(28).fill(22), ...Array(28).fill(13)]);
    expect(Object.fromEntries(month.excluded)).toEqual({
      narrow: 'Property already counted',
      holed: '2 days missing',
      late: 'Different reporting dates',
      unlinked: 'Daily clicks unavailable',
    });
    // The gap lies before the last week, but not before the one that it is compared with.
    expect(comparePortfolio(sites, 7)).toMatchObject({ current: 13 * 7, previous: 13 * 7 });
    // Ordered by size and not by sign: "b" lost 10 a day over 28 days, "wide" gained 1 a day.
    expect(largestChanges(sites, month).leaders.map(({ change }) => change)).toEqual([-280, 28]);
  });

  test('is unknown, and not 0, when no site counts', () => {
    const site = { ...searched('a', 1), ...covered('x') };
    site.gsc_property_trend!.clicks.fill(null);
    const nothing = { current: null, previous: null, series: null, scope: 'Site filters' };
    expect(comparePortfolio([site], 28)).toMatchObject(nothing);
    // Without any trend the totals of the row are used, and those exist for 28 days only. Over 7
    // days the same site is therefore left out.
    const totals = row('old', { gsc_clicks_28d: 8, gsc_clicks_prev_28d: 5 });
    expect(comparePortfolio([totals], 7)).toMatchObject({ ...nothing, through: '' });
    expect(comparePortfolio([totals], 28)).toMatchObject({ current: 8, previous: 5, series: null });
  });
});

// Compared over 7 days, none of these sites has lost clicks, so the steps that rank below a loss
// can be seen. Where rank and weight are equal, as for "down" to "up", the name decides.
test('each site has one next step, and those that stopped come first', () => {
  const settings = { view: 'settings', tab: 'profile', siteUid: 'ga4', focus: null } as const;
  const sites = [
    searched('steady', 5),
    searched('up', 6, 5),
    searched('down', 4, 5),
    searched('down-more', 1, 5),
    searched('frozen', 5, 5, { has_active_freeze: true }),
    searched('frozen-until', 5, 5, { active_freeze_until: '2026-12-24' }),
    searched('findings', 5, 5, { pending_actions: 1234 }),
    row('no-property', { gsc_coverage: { state: 'no_property' } as GscCoverage }),
    row('uncounted'),
    searched('site-down', 1, 5),
    searched('ga4', 5),
    searched('paused', 5),
    searched('problem', 5),
  ];
  const stopped = { key: 'answering', label: 'Site', state: 'stopped', target: null } as const;
  // "ga4" has a target of its own in the settings, which changes its button. "site-down" comes
  // before it because a site that doesn't answer weighs more than another stopped check.
  const health = healthOf({
    'site-down': { state: 'stopped', checks: [stopped as never] },
    ga4: {
      state: 'stopped',
      checks: [{ ...stopped, key: 'ga4', label: 'Google Analytics', target: settings } as never],
    },
    paused: {
      state: 'attention',
      checks: [{ key: 'crawl', label: 'Crawl', state: 'attention', paused: true, target: null } as never],
    },
    problem: { state: 'attention', problems: [{ label: 'Run failed', focus: 'run:7' } as never] },
  });
  const steps = portfolioPriorities(sites, health, comparePortfolio(sites, 7));
  expect(steps.map(({ row: { site_uid }, reason, action }) => `${site_uid}: ${reason}, ${action}`)).toEqual([
    'site-down: Site not responding, Check site',
    'ga4: Google Analytics stopped, Open settings',
    'paused: Crawl paused, Review',
    'problem: Run failed, Review',
    'frozen: Release freeze active, Review release',
    'frozen-until: Frozen until 24 Dec 2026, Review release',
    'findings: 1,234 crawl findings, Review',
    'no-property: No Search Console property, Link property',
    'uncounted: Daily clicks unavailable, Check coverage',
    'down: Clicks steady, Find opportunities',
    'down-more: Clicks steady, Find opportunities',
    'steady: Clicks steady, Find opportunities',
    'up: Clicks steady, Find opportunities',
  ]);
  expect(steps[3]?.target).toMatchObject({ lens: 'timeline', focus: 'run:7' });

  const overMonths = portfolioPriorities(sites, new Map(), comparePortfolio(sites, 28));
  // Both sites that went from 5 to 1 lost 4 × 28 = 112, so "down-more" precedes "site-down" by
  // name, and the smaller loss of "down" follows.
  expect(overMonths.slice(0, 3).map(({ reason }) => reason)).toEqual([
    'Down 112 clicks in 28 days',
    'Down 112 clicks in 28 days',
    'Down 28 clicks in 28 days',
  ]);
  expect(overMonths[0]?.target).toMatchObject({ lens: 'investigation', focus: null });
  const oneFewer = searched('one', 5);
  // Only the last day differs: 34 clicks against 35. Even a loss of one click is a loss.
  oneFewer.gsc_property_trend!.clicks[55] = 4;
  const [step] = portfolioPriorities([oneFewer], new Map(), comparePortfolio([oneFewer], 7));
  expect(step).toMatchObject({ reason: 'Down 1 click in 7 days', target: { focus: 'investigation-week' } });
});

// Over 28 days, "down" and "barred" lose 28 clicks each, and "dropped" loses 112. The neighbours'
// clicks move as well, but count as no change because the property is shared.
test('what else is urgent comes before lost clicks, and those of a shared property are nobody’s', () => {
  const whose = (property: string) => ({
    gsc_coverage: { ...covered(property).gsc_coverage!, whoseSearches: 'Those of other sites too.' },
  });
  const sites = [
    searched('down', 4, 5),
    searched('barred', 4, 5),
    searched('dropped', 1, 5),
    searched('steady-neighbour', 1, 5, whose('sc-domain:a.example')),
    searched('lost-neighbour', 1, 5, whose('sc-domain:b.example')),
    searched('grown-neighbour', 9, 5, whose('sc-domain:c.example')),
  ];
  const alert = (kind: string, label: string, severity = 'high') => ({
    state: 'attention' as const,
    problems: [{ key: `${kind}:1`, kind, label, severity, focus: null } as never],
  });
  // The same alert goes to two sites. For "dropped" the measured loss takes its place;
  // "lost-neighbour" has no loss of its own to show, so there the alert remains the step.
  const drop = alert('traffic_drop', 'Traffic drop');
  const health = healthOf({
    down: alert('dead_url', 'Broken page', 'medium'),
    barred: alert('robots_disallow_all', 'Site blocked to search engines'),
    dropped: drop,
    'lost-neighbour': drop,
  });
  const steps = portfolioPriorities(sites, health, comparePortfolio(sites, 28));
  expect(steps.map(({ row: { site_uid }, reason }) => `${site_uid}: ${reason}`)).toEqual([
    'barred: Site blocked to search engines',
    'lost-neighbour: Traffic drop',
    'dropped: Down 112 clicks in 28 days',
    'down: Down 28 clicks in 28 days',
    'grown-neighbour: Shared property',
    'steady-neighbour: Shared property',
  ]);
  // The alert has no focus of its own, so its key must be used.
  expect(steps[0]!.target).toMatchObject({ lens: 'timeline', focus: 'robots_disallow_all:1' });
});
