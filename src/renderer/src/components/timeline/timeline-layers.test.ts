/*
 * Exercises the timeline's helper functions on small made-up windows, mostly in December 2026, and
 * renders no component. Tests that need measured days pass `rows` through `buildTimelineModel`;
 * those about placing take pixel positions from `chartScales`, so a change to its margins moves
 * the expected numbers here. The tests share no changing state and can run in any order.
 */
import { expect, test } from 'vitest';
import type { ReleaseCard } from '#bridge/records/release-card.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import type { TimelineRow } from '#shared/timeline/clicks-metric.ts';
import { buildTimelineModel } from '#shared/timeline/timeline-model.ts';
import { chartScales, NOTES_Y } from './chart-scales.ts';
import { type SeriesMode, shownSeries } from './chart-series.ts';
import { holidayCoverageSentence, holidayLegendText } from './holiday-coverage-text.ts';
import { metricToggles } from './metric-strip.tsx';
import { namePlace } from './name-place.ts';
import { compareRelease, hasGoneLive, windowReason } from './release-comparison.tsx';
import { freezeStrips, releaseTags } from './release-marks.tsx';
import { change, rows as replayRows, trace } from './replay-rows.ts';
import { alertMarkerTitle, alertTableRows, chartAlertMarkers } from './timeline-alerts.ts';

/**
 * Every metric starts as null and `figures` is spread last, so a metric that a test leaves out is
 * unknown rather than zero.
 */
const rows = (first: string, last: string, figures: (date: string) => Partial<TimelineRow>) =>
  datesBetween(first, last).map((date) => ({
    date,
    gscClicks: null,
    gscNonBrandClicks: null,
    gscImpressions: null,
    gscPosition: null,
    ga4OrganicSessions: null,
    ...figures(date),
  }));

test('alerts and recoveries stand on their local day, the alert first', () => {
  // Built from local clock parts and then written as UTC, so the expected local day and time hold
  // in whichever time zone the tests run. Month 11 is December.
  const at = (hours: number) => new Date(2026, 11, 8, hours, 5).toISOString();
  const event = (name: string, time: string, kind = 'site_down') => ({
    event: name,
    at: time,
    kind,
    summary: `${name}.`,
  });
  // Three of the six events survive: `worsened` gets no marker, `yesterday` is no readable time,
  // and 1 November fails the domain check.
  const markers = chartAlertMarkers(
    [
      event('recovered', at(7)),
      event('returned', at(19)),
      event('opened', at(9), 'brand_new'),
      event('worsened', at(10)),
      event('opened', 'yesterday'),
      event('opened', new Date(2026, 10, 1).toISOString()),
    ],
    (day) => day >= '2026-12-01',
  );
  // The recovery at 07:05 is earlier than both alerts, yet its marker comes second, because
  // markers sort by day and kind rather than by time.
  expect(markers.map(({ date, kind }) => `${date} ${kind}`)).toEqual([
    '2026-12-08 alert',
    '2026-12-08 recovery',
  ]);
  // `brand_new` is not among the inbox kinds, so its label falls back to "Alert" and the word
  // appears twice. The 09:05 event comes first although it was passed in after the 19:05 one.
  expect(alertMarkerTitle(markers[0]!)).toBe(
    'Alert, 8 Dec 2026 09:05: Alert: opened.\nAlert, 8 Dec 2026 19:05: Site down: returned.',
  );
  // Unlike the markers, the table sorts single events by their instant, so the recovery leads.
  expect(alertTableRows(markers).map(({ time }) => time)).toEqual(['07:05', '09:05', '19:05']);
});

const span = (from: string, through: string, origin: 'bundled' | 'owner' = 'bundled') => ({
  from,
  through,
  origin,
  sources: [],
});
const own = {
  id: 'wa',
  region: 'WA',
  year: 2027,
  addedAt: '',
  addedOn: '2026-12-10',
  note: null,
  holidayCount: 1,
} as const;

// Each case holds the window's first and last day, the number of shaded holidays, the owner's
// added year and the expected legend. A covered window without holidays expects null, while a
// window that is partly or wholly uncovered still expects a sentence.
test.each([
  ['2026-01-01', '2026-12-31', 2, null, 'Shaded days are public holidays (national and Western Australia).'],
  ['2026-03-01', '2026-03-05', 0, null, null],
  [
    '2023-12-01',
    '2024-01-31',
    1,
    null,
    'No public holiday data for Western Australia for 1 Dec 2023 to 31 Dec 2023; no holidays are shown there. The bundled public holiday data for Western Australia covers 1 Jan 2024 to 31 Dec 2026.',
  ],
  [
    '2026-12-01',
    '2027-01-05',
    3,
    own,
    'Shaded days are public holidays (national and Western Australia). Some come from dates you added.',
  ],
  [
    '2028-01-01',
    '2028-01-02',
    0,
    own,
    'No public holiday data for Western Australia for these dates. The bundled public holiday data for Western Australia covers 1 Jan 2024 to 31 Dec 2026; your own dates cover Western Australia 2027 (added by you on 10 Dec 2026).',
  ],
])('from %s to %s the holidays read as they are known', (first, last, shown, added, text) => {
  // The bundled spans are given newest first and meet at the turn of 2025 to 2026, yet the
  // expected text names one range, 1 Jan 2024 to 31 Dec 2026. They have to be ordered and joined
  // before they are worded.
  const coverage = {
    region: 'WA' as const,
    spans: [
      span('2026-01-01', '2026-12-31'),
      span('2024-01-01', '2025-12-31'),
      ...(added ? [span('2027-01-01', '2027-12-31', 'owner')] : []),
    ],
    ownSources: added ? [added] : [],
  };
  expect(holidayLegendText(coverage, first, last, shown)).toBe(text);
});

test('holidays that only the owner knows are not said to be bundled', () => {
  const coverage = {
    region: 'WA' as const,
    spans: [span('2027-01-01', '2027-12-31', 'owner')],
    ownSources: [own],
  };
  expect(holidayCoverageSentence(coverage, '2027-02-01', '2027-02-02')).toBe(
    'Your own dates cover Western Australia 2027 (added by you on 10 Dec 2026).',
  );
});

test.each([
  ['WA', 'No public holiday data for Western Australia for these dates.'],
  [null, 'No national holiday data for these dates. No state or territory is set for this site.'],
] as const)('in the region %s, holidays that nobody knows leave nothing to list', (region, text) => {
  // With no spans there is no coverage to describe, so only the lack is stated; a null region adds
  // that none is set.
  const coverage = { region, spans: [], ownSources: [] };
  expect(holidayCoverageSentence(coverage, '2027-02-01', '2027-02-02')).toBe(text);
});

test('a release has its change or its number, and its freeze ends with the read-back', () => {
  // The plot's edges are checked first because the tag positions below build on them.
  const scales = chartScales(920, { start: '2026-12-01', end: '2026-12-28' }, 1234);
  expect([scales.left, scales.right]).toEqual([47, 904]);
  // The cast lets a card carry only these fields. A helper that starts reading another one gets
  // undefined here without a type error.
  const card = (id: number, date: string, delta: number | null, last: string | null = null) =>
    ({
      id,
      release_date: date,
      label: 'Prices',
      freeze_active: last !== null,
      post_crawl_read_date: last,
      metrics: { clicksDeltaPct: delta },
    }) as ReleaseCard;
  const cards = [
    card(9, '2026-12-28', 12.46),
    card(8, '2026-12-14', -3.21),
    card(7, '2026-12-10', 0),
    card(6, '2026-12-01', null),
    card(5, '2026-11-20', null, '2026-12-07'),
    card(4, '2026-11-02', null, '2026-11-19'),
  ];
  // A tag is centred on its day unless that would cross an edge. 14 December is 13 of 27 steps
  // along 857 pixels, so x is about 459.6, and less half of 51.5 that gives 434. The tag of 28
  // December is held at 845, since 845 + 59 = 904. The card without a change reads R4, its place
  // in the list, not its id 6.
  expect(releaseTags(cards, scales).map(({ text, left, width }) => [text, Math.round(left), width])).toEqual([
    ['+12.5%', 845, 59],
    ['-3.2%', 434, 51.5],
    ['+0.0%', 307, 51.5],
    ['R4', 47, 32],
  ]);
  // Card 5's freeze began in November and is cut to the window's start; card 4's ended on 19
  // November, before the window. Matching an array also checks its length, so a second strip would
  // fail.
  expect(freezeStrips(cards, { start: '2026-12-01', end: '2026-12-28' })).toMatchObject([
    { from: '2026-12-01', until: '2026-12-07' },
  ]);
});

// The last column is the mode each button leads to, in the order clicks, GA4 sessions,
// impressions. From `both`, pressing clicks leaves `ga4Sessions`; undefined marks the button of
// the only visible line.
test.each<[SeriesMode, string, (string | undefined)[]]>([
  ['both', 'both', ['ga4Sessions', 'clicks', 'impressions']],
  ['clicks', 'clicks', [undefined, 'both', 'impressions']],
  ['ga4Sessions', 'ga4Sessions', ['both', undefined, 'impressions']],
  ['impressions', 'impressions', ['clicks', 'ga4Sessions', 'both']],
])('from the mode %s each button leads on, and the last line can not be hidden', (chosen, mode, next) => {
  const model = buildTimelineModel(
    rows('2026-12-01', '2026-12-07', () => ({ gscClicks: 3, gscImpressions: 9, ga4OrganicSessions: 2 })),
  );
  const series = shownSeries(model, chosen, []);
  expect(series.mode).toBe(mode);
  expect(metricToggles(series, true).map((toggle) => toggle.next)).toEqual(next);
});

test('impressions alone are drawn alone', () => {
  const model = buildTimelineModel(rows('2026-12-01', '2026-12-07', () => ({ gscImpressions: 9 })));
  // `both` is asked for, but neither of its lines has a known day, so the mode falls to
  // impressions.
  const series = shownSeries(model, 'both', []);
  expect(series).toMatchObject({ mode: 'impressions', plotLabel: 'Impressions' });
  // Exactly two toggles are expected, so passing false must also leave out the GA4 one.
  expect(metricToggles(series, false)).toMatchObject([
    { field: 'clicks', visible: false, next: undefined, hint: 'No clicks reported in this range' },
    { field: 'impressions', visible: true, next: undefined },
  ]);
});

test('a comparison says which days it lacks, and offers more of them', () => {
  // The data covers 28 days, 10 November to 7 December, with clicks unknown on 15 November only.
  const { daily } = buildTimelineModel(
    rows('2026-11-10', '2026-12-07', (date) => ({
      gscClicks: date === '2026-11-15' ? null : 1,
      gscImpressions: 2,
    })),
  );
  // The 14 days before 20 November start on 6 November, four days ahead of the data, so 10 are in
  // range. That reason is given before the unknown 15 November is mentioned.
  const early = compareRelease('2026-11-20', daily, '28d');
  expect(early.wider).toBe('90d');
  expect(windowReason(early.before.clicks, 'before')).toBe(
    'Only 10 of 14 days before the release are in this range',
  );
  expect(early.after.clicks.total).toBe(14);
  expect(early.note).toBe(
    '14 days before and after, excluding release day. The comparison starts on 6 Nov 2026. Missing days leave a total unavailable.',
  );
  // Here 11 to 24 November all lie in range, so the unknown day becomes the reason for clicks,
  // while impressions still total 14 × 2 = 28. The days after run to 9 December, two past the
  // data.
  const late = compareRelease('2026-11-25', daily, 'all');
  expect(late.wider).toBeNull();
  expect(windowReason(late.before.clicks, 'before')).toBe('1 of 14 days before the release are unknown');
  expect(late.before.impressions.total).toBe(28);
  expect(late.note).toContain('The full follow-up needs data through 9 Dec 2026.');
  expect(hasGoneLive({ release_date: 'soon' })).toBe(false);
});

test('the replay knows nothing of days without final search data, and reads each day beside a week earlier', () => {
  // Final search data ends on 8 December, which is day 7 of the replay; days 8 and 9 keep only
  // their GA4 sessions.
  const model = buildTimelineModel(
    rows('2026-12-01', '2026-12-10', (date) => ({
      gscClicks: date < '2026-12-08' ? 12 : 15,
      gscImpressions: date === '2026-12-02' ? 0 : 40,
      gscPosition: date < '2026-12-08' ? 8.44 : 8.36,
      ga4OrganicSessions: 5,
    })),
    { finalDataDate: '2026-12-08' },
  );
  const replay = replayRows(model, 10, 'Clicks');
  expect(replay.map(({ metric, values }) => [metric, values.at(-1)])).toEqual([
    ['clicks', null],
    ['impressions', null],
    ['position', null],
    ['ga4Sessions', 5],
  ]);
  // 2 December had no impressions and therefore no position, which leaves 1 December alone as a
  // dot instead of part of a path.
  expect(replay[2]!.values[1]).toBeNull();
  expect(replay[2]!.dots).toEqual([0]);
  // Day 7 is read against day 0. The positions 8.44 and 8.36 both show as 8.4, so the change is
  // 0.0; subtracting before rounding would give -0.1.
  expect(replay.map((row) => change(row, 7))).toEqual([
    { text: '+3', tone: 'pass' },
    { text: '0', tone: 'same' },
    { text: '0.0', tone: 'same' },
    { text: '0', tone: 'same' },
  ]);
  // Day 6 would need day -1, which does not exist.
  expect(change(replay[0]!, 6)).toBeNull();
});

// Heights run from 12 at the top to 88 at the bottom. For positions 1 and 3, the 3 lands at 12 +
// (2 / 2) × 76 = 88, as a smaller position is better. Flat rows have no range to divide by: zeros
// lie at 88, other values at 50.
test.each([
  ['clicks', [0, 0], [88, 88]],
  ['clicks', [0, 10], [88, 12]],
  ['position', [4, 4], [50, 50]],
  ['position', [1, 3], [12, 88]],
] as const)('a row of %s %j has the heights %j', (metric, values, heights) => {
  expect(trace(metric, '', [...values])[0]!.y).toEqual(heights);
});

test('a single day stands in the middle of the plot', () => {
  // First and last day coincide, so there is no span to spread over, and the day goes to (28 + 84)
  // / 2 = 56.
  const scales = chartScales(100, { start: '2026-12-01', end: '2026-12-01' }, 0);
  expect([scales.left, scales.right, scales.xForDate(addDays('2026-12-01', 0))]).toEqual([28, 84, 56]);
});

test.each<[string, (day: number) => [clicks: number, visits: number]]>([
  ['visits above', () => [40, 60]],
  ['visits below', () => [60, 40]],
  ['visits far above a line of zeros', () => [0, 400]],
  ['lines that cross', (day) => [day, 28 - day]],
  ['lines that go up and down together', (day) => [20 + 10 * (day % 2), 40 + 30 * (day % 2)]],
])('with %s each name stands at its own line', (_what, figures) => {
  const { points } = buildTimelineModel(
    rows('2026-12-01', '2026-12-28', (date) => {
      // The day of the month, 1 to 28, drives each case's figures.
      const [gscClicks, ga4OrganicSessions] = figures(Number(date.slice(-2)));
      return { gscClicks, ga4OrganicSessions };
    }),
  );
  const largest = Math.max(...points.flatMap(({ clicks, ga4Sessions }) => [clicks!, ga4Sessions!]));
  const scales = chartScales(694, { start: '2026-12-01', end: '2026-12-28' }, largest);
  // Clicks is placed first and then handed over as the name that the second one must avoid.
  const clicks = namePlace('Clicks', points, 'clicks', 'ga4Sessions', null, scales, [])!;
  const visits = namePlace('GA4 organic sessions', points, 'ga4Sessions', 'clicks', clicks, scales, [])!;
  // Measures from 4 pixels above the name's y to the line on the same day. The lookup needs the
  // name's x to equal some day's x exactly; otherwise it finds no point and throws.
  const distance = ({ x, y }: typeof clicks, line: 'clicks' | 'ga4Sessions') =>
    Math.abs(scales.yForValue(points.find(({ end }) => scales.xForDate(end) === x)![line]!) - y + 4);
  expect(distance(clicks, 'clicks')).toBeLessThan(distance(clicks, 'ga4Sessions'));
  expect(distance(visits, 'ga4Sessions')).toBeLessThan(distance(visits, 'clicks'));
});

test('a name keeps clear of notes, of the other name and of the other line', () => {
  // Clicks stay at 80 while sessions swing between 70 and 100, so the other line keeps crossing
  // from one side to the other.
  const { points } = buildTimelineModel(
    rows('2026-12-01', '2026-12-28', (date) => ({
      gscClicks: 80,
      ga4OrganicSessions: Number(date.slice(-2)) % 2 ? 70 : 100,
    })),
  );
  const scales = chartScales(694, { start: '2026-12-01', end: '2026-12-28' }, 100);
  const place = (marks: Parameters<typeof namePlace>[6]) =>
    namePlace('Clicks', points, 'clicks', false, null, scales, marks)?.y;
  // A smaller y is higher up: with no marks the name stands above its line, and notes on every day
  // push it below.
  expect(place([])).toBeLessThan(scales.yForValue(80));
  const marksAt = (y: number | null) => points.map(({ end }) => ({ x: scales.xForDate(end), y }));
  expect(place(marksAt(NOTES_Y))).toBeGreaterThan(scales.yForValue(80));
  // Marks without a y, on every day, leave no room at all.
  expect(place(marksAt(null))).toBeUndefined();
  const first = namePlace('Clicks', points, 'clicks', false, null, scales, []);
  expect(namePlace('Clicks', points, 'clicks', false, first, scales, [])).not.toEqual(first);
  // Once the swinging line has to be avoided, neither name finds a place, and null is the answer
  // instead of an overlap.
  expect(namePlace('Clicks', points, 'clicks', 'ga4Sessions', null, scales, [])).toBeNull();
  expect(namePlace('GA4 organic sessions', points, 'ga4Sessions', 'clicks', null, scales, [])).toBeNull();
});
