import { expect, test } from 'vitest';
import type { InvestigationDto } from '#bridge/calls/site-reports-calls.ts';
import type { DeclinedPage } from '../report-words.ts';
import { investigationDraft } from './investigation-draft.ts';
import { investigationHandoff } from './investigation-handoff.ts';
import { isWatched } from './watch-reason.tsx';

const counts = (clicks: number) => ({ clicks, impressions: 1_000, position: 4 });
const page = {
  key: 'https://acme.example/gas',
  clicksChange: -40,
  previous: counts(100),
  current: counts(60),
  freeze: { active: false, until: null },
  autopsy: { state: 'decline' },
} as DeclinedPage;
const whole = { filterScope: 'unfiltered', previousDays: 7, currentDays: 7, truncatedDays: 0 };
const report = {
  siteUid: 'site-1',
  days: 7,
  dataThrough: '2026-12-14',
  previous: { startDate: '2026-12-01', endDate: '2026-12-07' },
  current: { startDate: '2026-12-08', endDate: '2026-12-14' },
  clicksChange: -1_200,
  stale: false,
  pageCoverage: whole,
  pages: [{ ...page, key: 'https://acme.example/' }, page],
} as InvestigationDto;

test('a page that lost clicks becomes a draft that keeps both periods', () => {
  expect(investigationDraft(report, page)).toMatchObject({
    title: 'Investigate lost Google clicks on /gas',
    targetUrl: page.key,
    investigation: {
      path: '/gas',
      preStart: '2026-12-01',
      preEnd: '2026-12-07',
      preClicks: 100,
      postStart: '2026-12-08',
      postEnd: '2026-12-14',
      postClicks: 60,
    },
  });
  const title = (key: string) => investigationDraft(report, { ...page, key })?.title;
  expect(title('https://acme.example')).toBe('Investigate lost Google clicks on the home page');
  expect(title(`https://acme.example/${'long/'.repeat(60)}`)).toHaveLength(34 + 120);
});

test.each<[string, object, object]>([
  ['a page that held its clicks', {}, { clicksChange: 0 }],
  ['a frozen page', {}, { freeze: { active: true, until: null } }],
  ['an address with a query', {}, { key: 'https://acme.example/gas?a=1' }],
  ['an address with a comma', {}, { key: 'https://acme.example/gas,water' }],
  ['an address with a sign-in', {}, { key: 'https://me:secret@acme.example/gas' }],
  ['an address of another kind', {}, { key: 'ftp://acme.example/gas' }],
  ['no address', {}, { key: '/gas' }],
  ['old figures', { stale: true }, {}],
  ['a missing period', { previous: null }, {}],
  ['one country', { pageCoverage: { ...whole, filterScope: 'country:aus' } }, {}],
  ['a day that is missing', { pageCoverage: { ...whole, currentDays: 6 } }, {}],
  ['a day cut short', { pageCoverage: { ...whole, truncatedDays: 1 } }, {}],
])('%s makes no draft', (_, ofReport, ofPage) => {
  expect(investigationDraft({ ...report, ...ofReport }, { ...page, ...ofPage })).toBeNull();
});

test('an agent is told which page by its place, and whether there are estimates for it', () => {
  const lines = investigationHandoff(report, report.pages[1]).split('\n');
  expect(lines).toHaveLength(7);
  expect(lines[0]).toContain('investigate_search with {"site":"site-1","days":7}. Read only.');
  expect(lines[2]).toBe('The recorded property click change was -1,200.');
  expect(lines[3]).toBe('Review page 2 in the returned decline list. Its recorded click change was -40.');
  expect(lines[5]).toMatch(/^Read the Search Autopsy/);
  expect(lines.join()).not.toContain('acme.example');
  const ofSite = investigationHandoff({ ...report, clicksChange: null }).split('\n');
  expect(ofSite.slice(2, 4)).toEqual([
    'The property comparison was incomplete.',
    'Review the site-wide evidence.',
  ]);
  expect(ofSite[5]).toMatch(/^This report has no Search Autopsy/);
});

test('a reason to wait stands only beside the figures that it was given for', () => {
  const week = {
    preStart: '2026-12-01',
    preEnd: '2026-12-07',
    postStart: '2026-12-08',
    postEnd: '2026-12-14',
    preClicks: 100,
    postClicks: 60,
    clicksChange: -40,
  };
  const review = { state: 'watch', siteUid: 'site-1', url: page.key, week } as const;
  expect(isWatched(review, report, page)).toBe(true);
  expect(isWatched(review, report, { ...page, current: counts(61) })).toBe(false);
  expect(isWatched({ ...review, week: { ...week, preStart: '2026-12-02' } }, report, page)).toBe(false);
  expect(isWatched({ ...review, state: 'investigate' }, report, page)).toBe(false);
});
