/*
 * Checks the rules of the entry list that work without drawing anything: order, filtering,
 * selection, tone, and the wording of failures and decisions. The cases build their entries with
 * one helper and name only the fields that matter to them. Entries are told apart by key, so most
 * results are compared as lists of keys.
 */
import { expect, test, vi } from 'vitest';
import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';
import { nameFailures } from '../../../components/format/name-failures.ts';
import { decisionText } from './decision-note.tsx';
import { kindTone } from './kind-tone.ts';
import { followSelection } from './selection.ts';
import { filterEntries, inOrder, NO_FILTERS } from './shown-entries.ts';

/**
 * A plain medium crawl issue of the workspace, undecided and dismissible. The given part is spread
 * last, so it overrides any default.
 */
function entry(part: Partial<InboxEntry>): InboxEntry {
  return {
    ...{ id: 'a', key: 'a', ref: 'a', severity: 'medium', kind: 'crawl_issue' },
    ...{ site_uid: null, site_slug: null, site_name: null, due_date: null, decision: null },
    ...{ title: '', detail: '', label: '', meaning: '', action_label: '', dataStopped: false },
    action: { label: '', target: { view: 'inbox', focus: null }, command: null },
    canDismiss: true,
    ...part,
  };
}

test('a chance waits behind the problems of its priority, and what was put aside keeps its order', () => {
  const entries = [
    entry({ key: 'info', severity: 'info' }),
    entry({ key: 'win', kind: 'quick_win' }),
    entry({ key: 'one' }),
    entry({ key: 'high win', kind: 'quick_win', severity: 'high' }),
    entry({ key: 'two' }),
  ];
  const keys = (view: 'open' | 'snoozed') => inOrder(entries, view).map(({ key }) => key);
  // Severity comes first, so the high quick win leads. Among the medium entries "one" and "two" go
  // before "win", although "win" was given earlier.
  expect(keys('open')).toEqual(['high win', 'one', 'two', 'win', 'info']);
  // Outside the open view the given order stands, with the info entry still in front.
  expect(keys('snoozed')).toEqual(['info', 'win', 'one', 'high win', 'two']);
});

// The words of a search are matched one by one, whatever their case and the spaces between them,
// and may lie in different fields: "harbour" in the site name, "robots" in the title. Blank text
// filters nothing. "/menus" is found only in a grouped page's address. "null" finds nothing, so a
// missing site name must not be searched as text.
test.each([
  ['HARBOUR  robots', ['both']],
  ['  ', ['both', 'site only', 'workspace']],
  ['/menus', ['site only']],
  ['null', []],
])('searching for "%s" finds %j', (search, keys) => {
  const group = { rule: '', meaning: '', pageCount: 1 };
  const entries = [
    entry({ key: 'both', site_uid: '1', site_name: 'Harbour Dental', title: 'robots.txt changed' }),
    entry({
      ...{ key: 'site only', site_uid: '1', site_name: 'Harbour Dental', severity: 'high' },
      group: { ...group, pages: [{ url: 'https://a.example/menus', severity: 'high', note: null }] },
    }),
    entry({ key: 'workspace' }),
  ];
  // The severity filter counts only in the open view: "high" finds 1 entry there, but all 3 among
  // the dismissed.
  const found = (filters: object, view: 'open' | 'dismissed' = 'open') =>
    filterEntries(entries, { ...NO_FILTERS, ...filters }, view).map(({ key }) => key);
  expect(found({ search })).toEqual(keys);
  // An empty site filter stands for the workspace, whose entries have a null site_uid. It doesn't
  // mean all sites.
  expect(found({ siteFilter: '' })).toEqual(['workspace']);
  expect(
    [found({ severity: 'high' }), found({ severity: 'high' }, 'dismissed')].map((all) => all.length),
  ).toEqual([1, 3]);
});

// The key is looked for first, so "b" is followed from place 1 to 2. When the key is gone,
// whatever now holds the place is selected, and a place past the end, such as 7, becomes the last
// one.
test.each([
  ['it has moved down', 'b', 1, 'b', 2],
  ['it has gone', 'gone', 1, 'a', 1],
  ['it has gone from the end', 'gone', 7, 'b', 2],
])('the selection stays with its entry or its place: %s', (_, key, index, nextKey, nextIndex) => {
  const entries = [entry({ key: 'new' }), entry({ key: 'a' }), entry({ key: 'b' })];
  expect(followSelection({ key, index }, entries)).toEqual({ key: nextKey, index: nextIndex });
  // An empty list leaves no key selected and puts the place back to 0.
  expect(followSelection({ key, index }, [])).toEqual({ key: null, index: 0 });
});

test('the tone is that of the news', () => {
  const tone = (part: Partial<InboxEntry>) => kindTone(entry(part));
  expect(tone({ kind: 'site_down' })).toBe('fail');
  // A pause outweighs the kind, which would be "fail" by itself.
  expect(tone({ kind: 'site_down', paused: { reason: 'rate', resumeAfter: '' } })).toBe('data');
  expect(tone({ kind: 'verdict_ready' })).toBe('pass');
  expect(tone({ kind: 'verdict_ready', detail: 'It was Inconclusive.' })).toBe('data');
});

// A code with its own wording gets it, another only loses its underscore, and the count in
// brackets stays. Both occur in one text, so each must be replaced, not just the first.
test('why a site could not be reached is said in words', () => {
  expect(
    nameFailures('a could not be reached (dns_failure, 3 times); b could not be reached (tls_failure)'),
  ).toBe('a could not be reached (DNS lookup failed, 3 times); b could not be reached (tls failure)');
});

// Each row changes a few fields of the snoozed decision below, where the entry has gone from info
// to high and now covers 5 pages. In the second row 5 pages are no more than before, so the
// severities are named; in the third they are equal too, and the general wording is left.
test.each([
  [
    { lapsed: 'worse', pagesAtDecision: 3 },
    'Back early: it was on 3 pages when it was snoozed, and is now on 5.',
  ],
  [
    { lapsed: 'worse', pagesAtDecision: 5 },
    'Back early: it got worse since it was snoozed (it was info, now high).',
  ],
  [
    { lapsed: 'worse', severityAtDecision: 'high' },
    'Back early: it got worse or happened again since it was snoozed.',
  ],
  [{ lapsed: 'snooze_ended' }, 'Back: the snooze ended.'],
  [{}, 'Snoozed until Fri, 11 Dec, 6:00 am (in 3 days). It comes back sooner if it gets worse.'],
  [{ until: null }, 'Snoozed until — (—). It comes back sooner if it gets worse.'],
  [{ state: 'dismissed' }, 'Dismissed 2 hours ago. It comes back if it gets worse or happens again.'],
] as const)('a decided entry says %j', (decision, text) => {
  // The expected text depends on zone and clock. Perth is 8 hours ahead of UTC, so 22:00 UTC on 10
  // December reads as 6:00 am on the 11th, three days after the fixed present.
  vi.stubEnv('TZ', 'Australia/Perth');
  vi.useFakeTimers({ now: new Date('2026-12-07T22:00:00Z') });
  const decided = entry({
    severity: 'high',
    group: { rule: '', meaning: '', pageCount: 5, pages: [] },
    decision: {
      state: 'snoozed',
      until: '2026-12-10T22:00:00Z',
      decidedAt: '2026-12-07T20:00:00Z',
      severityAtDecision: 'info',
      lapsed: null,
      ...decision,
    },
  });
  expect(decisionText(decided)).toBe(text);
  // Put back so that the next case doesn't start with this clock and zone.
  vi.useRealTimers();
  vi.unstubAllEnvs();
});
