/*
 * Checks the formatters of this folder through tables of expected text and the call that should
 * give it. The clock and the time zone are fixed before each test and put back afterwards, so
 * results that depend on "now" or on the computer's zone are the same on any machine.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  daysUntil,
  formatAge,
  formatCalendarDate,
  formatGscDate,
  formatObservedAt,
  formatTimeClock,
  formatTimestamp,
  localCalendarDay,
} from './dates.ts';
import { emptyListText } from './empty-list-text.ts';
import {
  formatClickRange,
  formatDeltaPct,
  formatInt,
  formatPosition,
  nullText,
  plural,
  positionBandLabel,
} from './figures.ts';
import { clickBasisLabel, clientGroupLabel, verdictMeta } from './labels.ts';
import { formatMicros, formatMicrosCompact } from './money.ts';
import { pagePath, propertyPageLabel } from './pages.ts';

beforeEach(() => {
  // Perth is eight hours ahead of UTC, so the instant below is 2:05:09 pm on the same day there.
  vi.stubEnv('TZ', 'Australia/Perth');
  // daysUntil, formatAge and formatTimeClock read the current time themselves, so it has to stand
  // still.
  vi.useFakeTimers({ now: new Date('2026-12-09T06:05:09Z') });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

// The rows hold functions, since the table is built before beforeEach has run. Among the edges:
// 3.6 and 4.4 both round to 4 and merge into "+4", and 9,999 micros is under a cent and keeps four
// decimals, while 10,000 is a whole cent and gets two.
test.each([
  ['3', () => formatInt(2.5)],
  ['-2', () => formatInt(-2.5)],
  ['0', () => formatInt(-0.4)],
  ['1,000,000', () => formatInt(1_000_000)],
  ['1 item', () => plural(1, 'item')],
  ['0 queries', () => plural(0, 'query', 'queries')],
  ['1,234 days', () => plural(1234, 'day')],
  ['2.3', () => formatPosition(2.25)],
  ['3.0', () => formatPosition(3)],
  ['—', () => nullText(null)],
  ['0', () => nullText(0)],
  ['7.3', () => nullText(7.25, formatPosition)],
  ['+4', () => formatClickRange({ low: 3.6, high: 4.4 })],
  ['+4 to 1,009', () => formatClickRange({ low: 4, high: 1009 })],
  ['position 3', () => positionBandLabel(3, 3)],
  ['positions 1-3', () => positionBandLabel(1, 3)],
  [null, () => positionBandLabel(1, null)],
  ['US$2.0000', () => formatMicros(2_000_000)],
  ['US$0.0000', () => formatMicros(0)],
  ['—', () => formatMicros(null)],
  ['US$0.00', () => formatMicrosCompact(0)],
  ['—', () => formatMicrosCompact(null)],
  ['US$0.0100', () => formatMicrosCompact(9999)],
  ['US$0.01', () => formatMicrosCompact(10_000)],
  ['US$-0.0050', () => formatMicrosCompact(-5000)],
])('figures: %s', (text, write) => {
  expect(write()).toBe(text);
});

// A bare date counts as midnight UTC, so 16 December is 6 days and almost 18 hours away and gives
// 7, while 9 December has already begun and gives 0. Calendar days are checked for their shape
// only, which is why month 13 still gets written. Age goes by the local day: an instant on 8
// December shows its date instead of the hours passed.
test.each([
  ['9 Dec 2026, 2:05 pm AWST', () => formatTimestamp('2026-12-09T06:05:09Z')],
  ['9 Sep 2026, 12:05 am AWST', () => formatTimestamp('2026-09-08T16:05:09Z')],
  [
    '9 Dec 2026, 5:05 pm AEDT',
    () => formatTimestamp('2026-12-09T06:05:09Z', { timeZone: 'Australia/Sydney' }),
  ],
  ['2:05:09 pm AWST', () => formatTimestamp('2026-12-09T06:05:09Z', { timeOnly: true })],
  ['—', () => formatTimestamp('2026-12-09T06:05:09Z', { timeZone: 'Nowhere/City' })],
  ['—', () => formatTimestamp('version 5')],
  ['—', () => formatTimestamp('')],
  ['9 Dec 2026', () => formatObservedAt('2026-12-09')],
  ['9 Dec 2026, 2:05 pm AWST', () => formatObservedAt('2026-12-09T06:05:09Z')],
  ['—', () => formatObservedAt(null)],
  ['5 Nov 2026', () => formatCalendarDate('2026-11-05')],
  ['0 13 2026', () => formatCalendarDate('2026-13-00')],
  ['—', () => formatCalendarDate('2026-11-5')],
  ['5 Nov 2026 (Search Console day, Pacific time)', () => formatGscDate('2026-11-05')],
  ['—', () => formatGscDate(null)],
  ['2027-01-01', () => localCalendarDay(new Date('2026-12-31T16:00:00Z'))],
  [1, () => daysUntil('2026-12-09T06:05:09.001Z')],
  [0, () => daysUntil('2026-12-09')],
  [7, () => daysUntil('2026-12-16')],
  [null, () => daysUntil('soon')],
  [{ utc: '06:05', local: '17:05', zone: 'AEDT' }, () => formatTimeClock('Australia/Sydney')],
  [{ utc: '06:05', local: '14:05', zone: 'AWST' }, () => formatTimeClock()],
  [{ utc: '06:05', local: '06:05', zone: 'UTC' }, () => formatTimeClock('Nowhere/City')],
  ['2:05 pm, just now', () => formatAge(new Date('2026-12-09T06:05:00Z'))],
  ['1:33 pm, 32 minutes ago', () => formatAge(new Date('2026-12-09T05:33:00Z'))],
  ['10:00 am, 4 hours ago', () => formatAge(new Date('2026-12-09T02:00:00Z'))],
  ['8 Dec 2026, 10:00 am AWST', () => formatAge(new Date('2026-12-08T02:00:00Z'))],
])('dates: %j', (words, write) => {
  // Compares by content, because the clock rows are objects.
  expect(write()).toEqual(words);
});

// The steady band includes its limits, so exactly 2 % is neutral. 9,996 after 10,000 is -0.04 %,
// which keeps its minus sign when rounded. From 0 no percentage exists, so words stand in.
test.each([
  [112.5, 100, '+12.5%', 'pass'],
  [102, 100, '+2.0%', 'neutral'],
  [97, 100, '-3.0%', 'fail'],
  [9996, 10_000, '-0.0%', 'neutral'],
  [5, 0, 'From 0', 'pass'],
  [0, 0, '0.0%', 'neutral'],
])('from %d, %d before, is a change of %s, %s', (current, previous, text, tone) => {
  expect(formatDeltaPct(current, previous)).toEqual({ text, tone });
  expect(formatDeltaPct(current, null)).toBeNull();
});

// The host is left out only if it equals the property's, and a subdomain or a port makes it a
// different one. Without a property the host stays, and with a property that is no address the
// whole URL does.
test.each([
  ['https://gas.example/', 'sc-domain:gas.example', '/', 'Home page'],
  ['https://gas.example/a?b=1', 'https://gas.example/', '/a?b=1', '/a?b=1'],
  ['https://www.gas.example/', 'sc-domain:gas.example', '/', 'www.gas.example/'],
  ['https://gas.example:8443/a', 'https://gas.example/', '/a', 'gas.example:8443/a'],
  ['https://gas.example/a', undefined, '/a', 'gas.example/a'],
  ['https://gas.example/a', 'gas', '/a', 'https://gas.example/a'],
  ['/gas', 'sc-domain:gas.example', '/gas', '/gas'],
])('%s under %s reads %s and %s', (url, property, path, label) => {
  expect([pagePath(url), propertyPageLabel(url, property)]).toEqual([path, label]);
});

test('keys that a table does not hold fall back', () => {
  expect(verdictMeta('regressed')).toEqual({ label: 'Regressed', tone: 'fail' });
  // Every plain object inherits "constructor", so a bare lookup would find a function here instead
  // of falling back. "valueOf" below tests the same for client groups.
  for (const verdict of [null, 'constructor']) {
    expect(verdictMeta(verdict)).toEqual({ label: 'Pending Read-Back', tone: 'warn' });
  }
  expect(['own_app', 'custom', 'valueOf'].map(clientGroupLabel)).toEqual(['Own Apps', 'Custom', 'Custom']);
  expect(clickBasisLabel('default_conservative_curve')).toBe('conservative default');
});

test('a list is called empty only once it has been read', () => {
  const text = (query: { data?: unknown; error?: unknown; loading: boolean }) =>
    emptyListText(query, 'unread', 'loading', 'empty');
  // The order of precedence: an error outranks loading, and data that has been read, even an empty
  // list, outranks both.
  expect(text({ loading: true })).toBe('loading');
  expect(text({ loading: true, error: new Error('no') })).toBe('unread');
  expect(text({ loading: true, error: new Error('no'), data: [] })).toBe('empty');
});
