/*
 * Runs the weekly client report from inputs to finished sentences, and tests the two helpers it
 * leans on. The fixture supplies a week ending 6 December 2026 and the week before it; the tests
 * spread changes over those inputs and compare the wording, deltas and order that come back.
 * `aligned` is tested as the gate that makes `weeklyReport` throw, and `publicPath` as the filter
 * that decides whether a landing page may be named.
 */
import { expect, test } from 'vitest';
import { publicPath } from './public-path.ts';
import { release, weeklyInputs } from './weekly-fixture.ts';
import { aligned, type WeeklyInputs, weeklySearch } from './weekly-inputs.ts';
import { weeklyReport } from './weekly-report.ts';

test('two whole weeks are set side by side', () => {
  const report = weeklyReport(weeklyInputs(), true);
  expect(report).toMatchObject({
    domain: 'tidewellplumbing.com.au',
    headline: 'Google clicks rose by 37.',
    summary: 'Click-through rate moved from 4.5% to 4.6%. Organic sessions rose by 22.',
    searchScope: 'All countries',
    next: 'Hold edits on frozen pages. Check the release verdict before making another change.',
    current: '30 Nov 2026 – 6 Dec 2026',
    previous: '23 Nov 2026 – 29 Nov 2026',
    releaseLine: 'No releases logged this week',
    freezeLine: '1 active freeze across all releases',
    events: [{ date: '24 Nov 2026', scope: 'Page release', state: 'Frozen · review 11 Dec 2026' }],
  });
  // The order is clicks, impressions, sessions: 37 and 22 are the same numbers that the headline
  // and the summary put into words.
  expect(report.measures.map(({ delta }) => delta)).toEqual([37, 616, 22]);
  // Bars run from the oldest day, so the first pairs 30 November with 23 November.
  expect(report.bars[0]).toEqual({ day: '2026-11-30', current: 66, previous: 61 });
  expect(report.leaders.map(({ label }) => label)).toEqual(['/emergency', '/', '/hot-water']);
  // Paths are shown only on request. Without the second argument the third leader, '/hot-water'
  // above, goes by its rank.
  expect(weeklyReport(weeklyInputs()).leaders[2]!.label).toBe('Landing page 3');
});

test('a missing day leaves nothing to compare, and a site without Search Console is told by its visits', () => {
  const inputs = weeklyInputs();
  // A freeze outranks all other advice in `next`, so it has to be off before the advice on missing
  // days can appear.
  inputs.events = { ...inputs.events, releases: [], activeFreeze: { active: false } };
  const { search, traffic } = inputs;
  // The search figures carry a freeze of their own, which would be enough to keep the report
  // frozen.
  const open = { ...search, freeze: { active: false } };
  const sixDays = { ...open, current: { ...search.current!, knownDays: 6 } };
  expect(weeklyReport({ ...inputs, search: sixDays })).toMatchObject({
    headline: 'Organic sessions rose by 22.',
    summary: 'Search Console needs two full weeks to compare clicks.',
    next: 'Check which Search Console days are missing before comparing the weeks.',
  });
  // Neither measure has a delta now, but figures are still there, so the headline says partial and
  // not waiting.
  const partial = { ...inputs, search: sixDays, traffic: { ...traffic, knownDays: 6 } };
  expect(weeklyReport(partial).headline).toBe('A partial view of this week');

  // A property of blanks counts as none. The `stale: true` handed in must come back false, or the
  // advice would be to refresh a search that isn't connected.
  const site = { ...inputs.site, gsc_property: ' ' };
  const unlinked = weeklyReport({ ...inputs, site, search: weeklySearch(site, { ...open, stale: true }) });
  expect(unlinked).toMatchObject({
    searchScope: 'Disconnected',
    stale: false,
    summary: 'Search Console is disconnected.',
    next: 'Connect Search Console to track clicks and impressions.',
  });
  expect(unlinked.measures[0]).toMatchObject({ current: null, days: 0, delta: null });
});

test('freezes come first, however old, and what nobody deployed is no release of the week', () => {
  const inputs = weeklyInputs();
  // The week runs from 30 November to 6 December, so 7 December falls just outside it. Only the
  // releases of 5 and 6 December count.
  const releases = [
    release({ release_date: '2026-12-05' }),
    release({ release_date: '2026-12-06', affected_prefixes: [] }),
    release({ awaitingDeployment: true }),
    release({ release_date: '2026-12-07' }),
    release({ release_date: '2026-03-01', freeze_active: true }),
    release({ awaitingDeployment: true, freeze_active: true }),
    release({ site_uid: 'other', freeze_active: true }),
  ];
  const report = weeklyReport({ ...inputs, events: { ...inputs.events, releases } });
  expect(report.releaseLine).toBe('2 releases during this week');
  // Frozen entries lead, and within each group the latest date comes first. A frozen work order is
  // listed although it isn't counted as a release.
  expect(report.events.map((event) => Object.values(event).join(', '))).toEqual([
    'Awaiting deployment, Work order, Frozen',
    '1 Mar 2026, Page release, Frozen',
    '6 Dec 2026, Site release, Logged',
    '5 Dec 2026, Page release, Logged',
  ]);
});

test.each<[string, (inputs: WeeklyInputs) => Partial<WeeklyInputs>]>([
  ['another site', ({ events }) => ({ events: { ...events, siteUid: 'other' } })],
  ['a property linked since', ({ site }) => ({ site: { ...site, ga4_property_id: '8' } })],
  ['a property id that is none', ({ site }) => ({ site: { ...site, ga4_property_id: '07' } })],
  ['another search property', ({ site }) => ({ site: { ...site, gsc_property: 'sc-domain:a.example' } })],
  ['weeks a day apart', ({ earlier }) => ({ earlier: { ...earlier, startDate: '2026-11-22' } })],
  ['one search week', ({ search }) => ({ search: { ...search, previous: null } })],
  ['no day at all', ({ traffic }) => ({ traffic: { ...traffic, endDate: 'soon' } })],
])('figures of %s are never set side by side', (_what, change) => {
  const inputs = weeklyInputs();
  // The untouched inputs pass, so each error below comes from the one change made.
  expect(aligned('tidewell', inputs)).toBe(true);
  expect(() => weeklyReport({ ...inputs, ...change(inputs) })).toThrow(/do not match across both weeks/);
});

test.each([
  ['/services/hot water?email=a', '/services/hot water'],
  ['https://other.example/caf%C3%A9', 'other.example/café'],
  ['HTTPS://own.example/about', '/about'],
  ['//other.example/', null],
  ['(not set)', null],
  ['/login', null],
  ['/reset-mine', null],
  ['/my/account/', null],
  ['/accounting', '/accounting'],
  ['/order/1234567', null],
  ['/t/0123456789abcdef', null],
  ['/a-slug-that-is-thirty-letters', null],
  ['https://me@own.example/', null],
  ['/%zz', null],
  ['/a%3Cb', null],
])('the landing page %s is shown as %s', (key, shown) => {
  // On null the report falls back to a numbered label. The site's own host is dropped from a path,
  // while another host stays in front of it.
  expect(publicPath(key, 'own.example')).toBe(shown);
});
