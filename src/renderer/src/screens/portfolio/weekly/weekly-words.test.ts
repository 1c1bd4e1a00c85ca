/*
 * Checks the wording of the weekly report: the change of clicks, the notes and the Markdown text.
 * Two builders supply a plain improved week, and each test overrides only the parts it is about.
 * The expected strings are written out in full, so a changed separator or word fails here too.
 */
import { expect, test } from 'vitest';
import type { SiteWeek, WeeklySite } from '#shared/briefing/weekly-intelligence.ts';
import { markdown } from './weekly-markdown.ts';
import { clickChange, evidence } from './weekly-words.ts';

/**
 * Defaults to a week that is whole for search but has only five organic days and no visits, so
 * both a total and a count of days can be seen in one report.
 */
function week(endDate: string, part: Partial<SiteWeek> = {}): SiteWeek {
  const figures = { clicks: 40, impressions: 1200, sessions: null, aiSessions: null };
  // Goes back six days by arithmetic on the day alone: 19 gives 13, and 12 gives '06' after
  // padding. The end date must therefore be the 7th or later, as no month is crossed.
  const startDate = `${endDate.slice(0, 8)}${String(Number(endDate.slice(8)) - 6).padStart(2, '0')}`;
  return { startDate, endDate, searchDays: 7, organicDays: 5, aiDays: 0, ...figures, ...part };
}

/**
 * The two weeks have 40 and 52 clicks. Watches, experiments and competitors are all at zero, so
 * that nothing adds a note unless a test asks for it.
 */
function site(part: Partial<WeeklySite> = {}): WeeklySite {
  const coverage = { search: 'complete', organic: 'partial', aiTraffic: 'unlinked' };
  return {
    siteUid: 'a',
    slug: 'a',
    filterScope: 'country:aus',
    searchThrough: '2026-12-19',
    previous: week('2026-12-12'),
    current: week('2026-12-19', { clicks: 52 }),
    diagnosis: { coverage, findings: [], caveats: [] } as unknown as WeeklySite['diagnosis'],
    state: 'improved',
    headline: 'Google clicks rose',
    next: 'Compare *positions*.',
    watches: { total: 0, compared: 0, gained: 0, lost: 0 },
    experiments: { total: 0, checked: 0, ready: 0, waiting: 0, incomplete: 0, nextDate: null },
    competitors: { checked: 0, compared: 0, changed: 0, limited: false },
    ...part,
  };
}

test('a change of clicks takes two whole weeks', () => {
  expect(clickChange(site())).toEqual({ value: 12, words: '+12' });
  // Both weeks fall back to 40 clicks here. No change must come out as a value of 0 without a plus
  // sign, and not as null.
  expect(clickChange(site({ current: week('2026-12-19') }))).toEqual({ value: 0, words: '0' });
  // One missing day in either week is enough for null, and so is a missing total in a week with
  // all its days.
  expect(clickChange(site({ previous: week('2026-12-12', { searchDays: 6 }) }))).toBeNull();
  expect(clickChange(site({ current: week('2026-12-19', { clicks: null }) }))).toBeNull();
});

test('notes tell what is there, and what could not be read', () => {
  // Zero counts are left out rather than reported as zeros.
  expect(evidence(site())).toEqual([]);
  // One check is upcoming, so the next date appears, and 2 of 3 releases were checked, which adds
  // the last part. The competitors show that a limited result is told even when none was checked.
  const checks = { total: 3, checked: 2, ready: 1, waiting: 1, incomplete: 0, nextDate: '2026-12-24' };
  expect(
    evidence(
      site({
        searchThrough: '2026-12-18',
        watches: { total: 4, compared: 3, gained: 2, lost: 1 },
        experiments: checks,
        competitors: { checked: 0, compared: 0, changed: 0, limited: true },
      }),
    ),
  ).toEqual([
    'Latest saved Search Console day · 18 Dec 2026',
    '3 of 4 watches compared · 2 gained clicks · 1 lost clicks',
    'Release checks · 1 ready · 0 incomplete · 1 upcoming · Next check from 24 Dec 2026 · 2 of 3 releases checked',
    '0 of 0 competitor observations compared · 0 changed · Partial results',
  ]);
  // The default watches have a total of 0, which would normally give no note. Being unavailable
  // has to win over that.
  const unread = { unavailable: true } as const;
  expect(
    evidence(site({ watches: { ...site().watches, ...unread }, experiments: { ...checks, ...unread } })),
  ).toEqual([
    'Saved watches unavailable. Review the Watchlist in Site history.',
    'Saved experiments unavailable. Review Experiments in Site history.',
  ]);
});

// The line break in the name turns into a space and its brackets and underscore are escaped. The
// asterisks in the advice stay as they are, because only the heading is treated.
test('the copied report keeps a name on one line of plain text', () => {
  expect(markdown([{ name: 'A\n[b](c)_d', site: site() }])).toBe(
    [
      '# Weekly portfolio report',
      '',
      'Search Console dates use Pacific time. Visits use Analytics property dates. Competitor checks use UTC.',
      '',
      '## A \\[b\\]\\(c\\)\\_d · Improved',
      '13–19 Dec 2026 vs 6–12 Dec 2026 · AUS',
      '',
      'Google clicks rose',
      'Compare *positions*.',
      '',
      '- Google clicks · 52 (previously 40)',
      '- Impressions · 1,200 (previously 1,200)',
      '- Organic visits · 5/7 days (previously 5/7 days)',
      '- AI visits · Not linked (previously Not linked)',
      '',
    ].join('\n'),
  );
  // Without entries the introduction remains, and its last empty line becomes the final line
  // break.
  expect(markdown([]).endsWith('use UTC.\n')).toBe(true);
});
