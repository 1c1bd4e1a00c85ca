/*
 * Checks which sentence a briefing leads with, which sites and entries it takes into account, and
 * how it reads as plain text. Small builders make sites, pages and digests with fixed dates, so
 * each case states only what matters to it. Most go through readBriefing, and the last passes its
 * result on to briefingText.
 */
import { expect, test } from 'vitest';
import type { BriefingSite, DailyBriefing } from '#shared/briefing/daily-briefing.ts';
import type { DigestItem, DigestSummary } from '#shared/daemon-registry/outputs/alerts.ts';
import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';
import { briefingText } from './briefing-text.ts';
import { readBriefing } from './read-briefing.ts';

/**
 * What is passed as `search` is spread last, so a case can replace any search field, even
 * `current` with null. Traffic has 5 known days throughout, so the text gives the days and not the
 * 20 sessions.
 */
function site(
  siteUid: string,
  change: number | null,
  search: Partial<BriefingSite['search']> = {},
): BriefingSite {
  const week = { startDate: '2026-12-01', endDate: '2026-12-07', knownDays: 7 };
  const current = { ...week, clicks: 1, impressions: 9 };
  return {
    ...{ siteUid, slug: siteUid, name: `Site ${siteUid}`, domain: `${siteUid}.example` },
    search: {
      ...{ scope: 'unfiltered', through: '2026-12-07', stale: false, previous: null, next: null },
      ...{ current, change, ...search },
    },
    traffic: {
      ...{ ...week, state: 'partial', knownDays: 5, sessions: 20, leadingPage: null },
      leadingSource: { key: 'google', sessions: 18, engagedSessions: 9 },
    },
    freeze: { active: true, until: '2026-12-20' },
  };
}

/**
 * A total above the number of sites stands for a list that goes on past this page.
 */
function page(sites: BriefingSite[], total = sites.length): DailyBriefing {
  return { generatedAt: '2026-12-08T10:00:00Z', total, offset: 0, sites };
}

/**
 * The headline is the same even when nothing was opened, so a case with no alerts shows that
 * `empty` keeps it from being used.
 */
function digest(opened: string[]): DigestSummary {
  const items = opened.map((siteUid) => ({ siteUid }) as DigestItem);
  const rest = { worsened: [], cleared: [], needsDecision: [], headline: '2 new alerts on two sites.' };
  const [since, until] = ['2026-12-07T08:00:00Z', '2026-12-08T08:00:00Z'];
  return { since, until, opened: items, empty: opened.length === 0, ...rest };
}

/**
 * The order matters, as the first suitable entry is expected. The one for information and the
 * question to answer stand first, yet the keyring is the one expected below.
 */
const entries = [
  {
    severity: 'info',
    site_uid: 'a',
    site_name: 'Site a',
    title: 'For information',
    action: { command: null },
  },
  {
    severity: 'high',
    site_uid: 'a',
    site_name: 'Site a',
    title: 'Answer',
    action: { command: 'answer_question' },
  },
  {
    severity: 'high',
    site_uid: null,
    site_name: null,
    title: 'Unlock the keyring',
    action: { command: null },
  },
  {
    severity: 'medium',
    site_uid: 'b',
    site_name: 'Site b',
    title: 'Look',
    action: { command: null, label: 'Go' },
  },
] as InboxEntry[];

// Each case takes away what won in the one before. Alerts beat a change of 9. Then -1 and 1 are
// equally large and the earlier site is named, while 50 is passed over as old and -50 for its note
// on whose searches it counts. A change of 0 is no move, so an entry's title is left.
test.each([
  ['alerts', digest(['a', 'b']), page([site('a', 9)]), '2 new alerts on two sites.'],
  [
    'then the largest move that is not old, or of other sites too',
    digest([]),
    page([
      site('a', -1),
      site('b', 1),
      site('c', 50, { stale: true }),
      site('d', -50, { whoseSearches: 'All of them.' }),
    ]),
    'Site a received 1 fewer Google click in the week to 7 Dec 2026.',
  ],
  ['then the first entry to look at', digest([]), page([site('a', 0)]), 'Unlock the keyring'],
])('the line says what matters most: %s', (_, alerts, briefing, sentence) => {
  expect(readBriefing({ siteUid: null, entries, digest: alerts, page: briefing })).toMatchObject({
    sentence,
  });
});

// Of three opened alerts only that of site b counts, since a and c are not on the page. The
// digest's own headline covers them all, so a counted one takes its place.
test('it speaks of the sites on its page alone', () => {
  const paged = {
    siteUid: null,
    entries,
    digest: digest(['a', 'b', 'c']),
    page: page([site('b', null)], 13),
  };
  // One site out of 13 makes it paged. The keyring entry belongs to no site and gives way to the
  // one for site b.
  expect(readBriefing(paged)).toMatchObject({
    isPaged: true,
    sentence: '1 opened, 0 worsened, 0 cleared.',
    reviewFirst: { title: 'Look' },
  });
  // For a single site the counts are used too. Site a has just the informing entry and the
  // question, so nothing is left to review first.
  const ofOne = readBriefing({ siteUid: 'a', entries, digest: digest([]), page: page([site('a', null)]) });
  expect([ofOne.headline, ofOne.reviewFirst]).toEqual(['0 opened, 0 worsened, 0 cleared.', undefined]);
});

test('it can be sent on as plain text', () => {
  // The two sites show both sides of the wording: a change of 0 is a comparison, while null is
  // none, and without `current` the dates are left out.
  const sites = [site('b', 0, { stale: true }), site('c', null, { current: null, through: null })];
  // Only the entry for site b is kept, and without a digest the text has no line that begins with
  // "Since".
  const briefing = readBriefing({
    siteUid: null,
    entries: entries.slice(3),
    digest: undefined,
    page: page(sites),
  });
  // The whole text is compared, so blank lines, separators and the order of lines count as well.
  expect(briefingText(page(sites), briefing, undefined)).toBe(
    `Daily briefing · Tue, 8 Dec
Review first · Site b · Look · Go

Site b (b.example)
Google Search (unfiltered) · 2026-12-01 to 2026-12-07 · 1 click · 0 vs prior week · Older dates
GA4 organic · 2026-12-01 to 2026-12-07 · 5/7 days reported
Top source · google (18)
Freeze until 20 Dec 2026

Site c (c.example)
Google Search (unfiltered) · No final dates · No complete comparison
GA4 organic · 2026-12-01 to 2026-12-07 · 5/7 days reported
Top source · google (18)
Freeze until 20 Dec 2026`,
  );
});
