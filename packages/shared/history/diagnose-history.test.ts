import { expect, test } from 'vitest';
import { addDays } from '../calendar-day.ts';
import { diagnoseHistory } from './diagnose-history.ts';
import { type HistoryDiagnosis, type HistoryFinding, historyDiagnosisSchema } from './history-diagnosis.ts';
import type { HistorySignals } from './history-signals.ts';
import { type HistoryPeriod, type SiteHistory, siteHistorySchema } from './site-history.ts';

const NO_HEALTH: HistorySignals['health'] = {
  homeStatus: null,
  indexable: null,
  mobileLcpMs: null,
  bingIndexed: null,
};
const NO_RANKINGS = {
  filterScope: 'unfiltered',
  previousDays: 7,
  currentDays: 7,
  truncatedDays: 0,
  gains: [],
  losses: [],
};

type Figures = Partial<
  Pick<HistoryPeriod, 'clicks' | 'impressions' | 'position' | 'sessions' | 'aiSessions'>
>;
type Signals = Partial<HistorySignals['health']> & Partial<Pick<HistorySignals, 'events' | 'truncated'>>;

/** A whole week that had all its figures on its first day. */
function week(startDate: string, figures: Figures, signals: Signals = {}): HistoryPeriod {
  const { events = [], truncated = false, ...health } = signals;
  const { clicks = 0, impressions = 1000, position = 5, sessions = 100, aiSessions = 10 } = figures;
  const ctrPercent = impressions ? (100 * clicks!) / impressions : null;
  const total = { clicks, impressions, ctrPercent, position, sessions, engagedSessions: null, aiSessions };
  const none = { ...total, clicks: 0, impressions: 0, ctrPercent: null, sessions: 0, aiSessions: 0 };
  return {
    startDate,
    endDate: addDays(startDate, 6),
    searchDays: 7,
    organicDays: 7,
    engagedDays: 0,
    aiDays: 7,
    ...total,
    daily: Array.from({ length: 7 }, (_, index) => ({
      date: addDays(startDate, index),
      ...(index === 0 ? total : none),
    })),
    signals: { ai: [], dailyAi: [], rankings: [], health: { ...NO_HEALTH, ...health }, events, truncated },
  };
}

function report(
  previous: HistoryPeriod,
  current: HistoryPeriod,
  more: Partial<SiteHistory> = {},
): SiteHistory {
  return siteHistorySchema.parse({
    siteUid: 'site',
    days: 7,
    today: '2026-12-08',
    timeZone: 'Australia/Sydney',
    property: 'sc-domain:acme.example',
    filterScope: 'unfiltered',
    ga4Property: 'properties/1',
    searchFrom: '2025-08-01',
    searchThrough: '2026-12-05',
    organicThrough: '2026-12-07',
    previous,
    current,
    pages: NO_RANKINGS,
    queries: NO_RANKINGS,
    caveats: [],
    ...more,
  });
}

const PREVIOUS = '2026-11-22';
const CURRENT = '2026-11-29';
const compared = (previous: Figures, current: Figures, more: Partial<SiteHistory> = {}) =>
  diagnoseHistory(report(week(PREVIOUS, previous), week(CURRENT, current), more));
const inShort = ({ findings }: { findings: HistoryFinding[] }) =>
  findings.map(({ metric, direction }) => `${metric} ${direction}`).join(', ');

test.each<[Figures, Figures, string]>([
  [{ clicks: 2 }, { clicks: 5 }, 'clicks gain'],
  [{ clicks: 100 }, { clicks: 115 }, 'ctrPercent gain'],
  [{ clicks: 0 }, { clicks: 2 }, ''],
  [{ clicks: 100, impressions: 10_000 }, { clicks: 80, impressions: 7000 }, 'clicks loss, impressions loss'],
  // 0.6 points at 600 impressions are worth 3.6 clicks, and at 400 only 2.4.
  [{ clicks: 10, impressions: 500 }, { clicks: 13, impressions: 500 }, 'clicks gain, ctrPercent gain'],
  [{ clicks: 6, impressions: 300 }, { clicks: 13, impressions: 500 }, 'clicks gain, impressions gain'],
  [{ position: 8 }, { position: 10 }, 'position loss'],
  [{ position: 8 }, { position: 9.9 }, ''],
  [{ sessions: 4 }, { sessions: 4 }, ''],
  [{ sessions: 40, aiSessions: 5 }, { sessions: 30, aiSessions: 12 }, 'sessions loss, aiSessions gain'],
])('from %o to %o: %s', (previous, current, found) => {
  expect(inShort(compared(previous, current))).toBe(found);
});

test('a change is told with its size, the days it shows on, and what else happened', () => {
  const { findings, headline, next, state } = compared(
    { clicks: 1200, impressions: 20_000 },
    { clicks: 900, impressions: 20_000 },
  );
  expect(state).toBe('changed');
  expect(headline).toBe('Google clicks fell');
  expect(next).toBe(findings[0]!.next);
  expect(findings[0]!.detail).toBe(
    '1,200 → 900 (300 fewer). Lower on 1 of 7 matched days. Click rate fell despite steady or rising impressions.',
  );
  const otherWeekdays = report(week('2026-11-21', { clicks: 0 }), week(CURRENT, { clicks: 3 }));
  expect(diagnoseHistory(otherWeekdays).findings[0]).toMatchObject({
    title: 'Google clicks rose from zero',
    detail: '0 → 3 (3 more).',
  });
});

test('problems come first, gains only where there is room, and an edit is pointed at', () => {
  const on = (date: string, value: number) => ({ date, value });
  const bad = report(
    week(
      PREVIOUS,
      { clicks: 100, impressions: 1000, position: 5, sessions: 100, aiSessions: 10 },
      {
        homeStatus: on('2026-11-28', 200),
        indexable: { date: '2026-11-28', value: true },
        mobileLcpMs: { ...on('2026-11-28', 2400), source: 'lab' },
        bingIndexed: on('2026-11-28', 10),
      },
    ),
    week(
      CURRENT,
      { clicks: 20, impressions: 500, position: 9, sessions: 50, aiSessions: 20 },
      {
        homeStatus: on('2026-12-05', 503),
        indexable: { date: '2026-12-05', value: false },
        mobileLcpMs: { ...on('2026-12-05', 2950), source: 'lab' },
        bingIndexed: on('2026-12-05', 20),
        events: [
          { date: '2026-11-30', kind: 'release', label: 'New menu' },
          { date: '2026-12-02', kind: 'release', label: 'New prices' },
          { date: '2026-12-03', kind: 'rank', label: 'Rankings' },
          { date: '2026-12-09', kind: 'crawl', label: 'Later' },
        ],
      },
    ),
  );
  const diagnosis = diagnoseHistory(bad);
  expect(inShort(diagnosis)).toBe(
    'homeStatus loss, indexable loss, clicks loss, impressions loss, sessions loss, mobileLcpMs loss',
  );
  expect(diagnosis.context).toEqual([{ date: '2026-12-02', kind: 'release' }]);
  // The home page's own step stays as it is; that of a traffic finding names the day.
  expect(diagnosis.next).toMatch(/traffic\.$/);
  const { health } = bad.current.signals;
  health.homeStatus = null;
  health.indexable = null;
  const second = diagnoseHistory(bad);
  expect(second.next).toMatch(/ Compare changed and unchanged pages around 2026-12-02\.$/);
  expect(historyDiagnosisSchema.safeParse(second).error).toBeUndefined();
});

test('a failed check counts where nothing can be compared, and alone makes no change', () => {
  const failing = week(CURRENT, {}, { homeStatus: { date: '2026-12-01', value: 500 } });
  const unlinked = { property: ' ', ga4Property: null };
  expect(diagnoseHistory(report(week(PREVIOUS, {}), failing, unlinked))).toMatchObject({
    state: 'insufficient',
    headline: 'Home page returned an error',
    findings: [{ direction: 'check', previous: null, detail: 'HTTP 500 on 2026-12-01.' }],
  });
  expect(diagnoseHistory(report(week(PREVIOUS, {}), failing)).state).toBe('steady');
  expect(compared({}, {}, unlinked)).toMatchObject({
    state: 'insufficient',
    headline: 'Search Console is not linked',
    next: 'Link Search Console to compare Google clicks and impressions.',
    caveats: [
      'Google clicks and impressions are unavailable without a linked search property.',
      'Analytics is not linked. Organic and AI visits are unknown.',
    ],
  });
});

test.each<[string, HistoryDiagnosis['coverage']['search'], (history: SiteHistory) => void]>([
  ['whole periods', 'complete', () => {}],
  ['no figures at all', 'missing', ({ previous, current }) => (previous.searchDays = current.searchDays = 0)],
  ['a missing day', 'partial', ({ current }) => (current.searchDays = 6)],
  ['an end past the final days', 'partial', (history) => (history.searchThrough = '2026-12-04')],
  ['a start before the first day', 'partial', (history) => (history.searchFrom = '2026-11-23')],
  ['an end in the future', 'partial', (history) => (history.today = '2026-12-04')],
  ['periods that overlap', 'partial', (history) => (history.previous.endDate = CURRENT)],
  ['days out of order', 'partial', ({ current }) => current.daily.reverse()],
  ['more clicks than impressions', 'partial', ({ current }) => (current.daily[2]!.clicks = 1)],
  ['few impressions', 'sparse', ({ previous, current }) => (previous.impressions = current.impressions = 19)],
])('with %s the search coverage is %s', (_, state, change) => {
  const history = report(week(PREVIOUS, { clicks: 5 }), week(CURRENT, { clicks: 9 }));
  change(history);
  expect(diagnoseHistory(history).coverage.search).toBe(state);
});
