/*
 * Tests the functions that turn bridge results into the lines of an answer, with plain objects and
 * no call to the bridge. Small builders supply complete periods and neutral defaults, and a test
 * overrides only what it is about. The expected texts are exact, so a change of wording, date form
 * or separator shows up here.
 */
import { expect, test } from 'vitest';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { briefingAnswer, investigationAnswer, trafficAnswer } from './local-check.ts';

type Report = BridgeResult<'site.investigation'>;
type Traffic = BridgeResult<'site.organicTraffic'>;

const [OPEN, HELD] = [
  { active: false, until: null },
  { active: true, until: '2026-12-17' },
];
/**
 * A period is complete by default: 28 known days is what the investigation asks for.
 */
const period = (startDate: string, endDate: string, clicks: number | null, knownDays = 28) => ({
  ...{ startDate, endDate, knownDays, clicks, impressions: null, position: null },
});
const page = (clicksChange: number, freeze: object = OPEN) => ({
  key: 'https://a.example/gas',
  clicksChange,
  freeze,
});
/**
 * `part` is spread last and replaces whole fields, so a test that changes one number of
 * pageCoverage has to pass all of it. Because of the cast the compiler does not check these
 * objects against Report.
 */
const report = (part: object) =>
  ({
    ...{
      filterScope: 'country:aus',
      property: 'sc-domain:a.example',
      stale: false,
      next: 'Look.',
      freeze: OPEN,
    },
    ...{ current: period('2026-11-09', '2026-12-06', 1778), previous: null, clicksChange: null, pages: [] },
    pageCoverage: { filterScope: 'unfiltered', previousDays: 28, currentDays: 28, truncatedDays: 0 },
    ...part,
  }) as unknown as Report;

test('a decline names the page that lost clicks, and its freeze where that is another than the site’s', () => {
  // The gain of 4 comes first, so the search for a loss has to pass over it to reach -35.
  const previous = period('2026-10-12', '2026-11-08', 1790);
  const pages = [page(4), page(-35, HELD)];
  expect(investigationAnswer(report({ previous, clicksChange: -12, pages }))).toEqual({
    headline: '1,778 Google clicks',
    context: 'AUS · 9 Nov 2026 – 6 Dec 2026 · 28/28 days',
    evidence: [
      '-12 clicks vs 12 Oct 2026 – 8 Nov 2026 · 28/28 days',
      '/gas · -35 clicks · All countries',
      '/gas · Release freeze active until 17 Dec 2026. Check affected pages before editing.',
    ],
    next: 'Look.',
  });
  // Without a previous period there is no comparison line, and the site's freeze ends on the same
  // day as the page's, so that line goes as well. The page's loss is the one line left.
  expect(investigationAnswer(report({ pages, freeze: HELD })).evidence).toHaveLength(1);
});

test('pages are not compared while days are missing', () => {
  // One day short, 27 of 28, is enough to replace the page that lost 35 clicks with the notice.
  const pageCoverage = { filterScope: 'unfiltered', previousDays: 27, currentDays: 28, truncatedDays: 0 };
  expect(investigationAnswer(report({ pageCoverage, pages: [page(-35)] })).evidence).toEqual([
    'Page breakdown incomplete. Check coverage before comparing pages.',
  ]);
});

test('unknown figures are said to be unavailable', () => {
  // Null clicks, dates and comparison each get words of their own. The freeze has no end date, so
  // its sentence leaves out the 'until' part, and it fills `next`.
  const search = { scope: 'unfiltered', through: null, stale: true, previous: null, current: null };
  const traffic = { state: 'not_linked', startDate: '', endDate: '', knownDays: 0, sessions: null };
  expect(
    briefingAnswer({
      search: { ...search, change: null, next: null },
      traffic: { ...traffic, state: 'not_linked', leadingSource: null, leadingPage: null },
      freeze: { active: true, until: null },
    }),
  ).toEqual({
    headline: 'Google clicks unavailable',
    context: 'All countries · No Search Console dates · Older data',
    evidence: ['No previous search period', 'Google Analytics isn’t linked.'],
    next: 'Release freeze active. Check affected pages before editing.',
  });
  // Both rankings have the same rows. Sources fail on 27 known days and one truncated day, while
  // landing pages are complete and show their first row.
  const ranking = { knownDays: 28, truncatedDays: 0, olderDays: 0 };
  const rows = [{ key: 'google', sessions: 1200, engagedSessions: 800 }];
  const answer = trafficAnswer({
    ...{ state: 'partial', startDate: '2026-11-09', endDate: '2026-12-06', knownDays: 28, caveats: [] },
    organicSessions: 1300,
    sources: { ...ranking, knownDays: 27, truncatedDays: 1, rows },
    landingPages: { ...ranking, rows },
  } as unknown as Traffic);
  expect(answer.evidence).toEqual([
    'Top source unavailable · 27/28 days · truncated',
    'Top landing page · google · 1,200 sessions, 800 engaged',
  ]);
});
