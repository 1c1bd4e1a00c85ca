/*
 * Builds whole reports from the fixture and searches the resulting HTML as text. Each test changes
 * only the data it is about, so the rest of the page stays that of the full November report. The
 * last test also renders the owner's preview from the same data, because the two differ in what
 * they tell of enquiries.
 */
import { expect, test } from 'vitest';
import type { WhiteLabel } from '../white-label.ts';
import { monthlyDocument } from './monthly-document.ts';
import { enquiries, monthlyData, release } from './monthly-fixture.ts';
import { monthlyPreview } from './monthly-paper.ts';

/**
 * The name needs escaping, and the accent is too pale for bars, so this one brand serves both
 * checks.
 */
const BRAND: WhiteLabel = {
  enabled: true,
  agencyName: 'Salt & <Sea>',
  logoDataUri: null,
  accentColor: '#ffd500',
  footerText: null,
  hideProductCredit: false,
};

test('the file is whole in itself, stays out of searches, and keeps words as words', () => {
  // Would close the style and title elements, or end an attribute, if any place printed it
  // unescaped.
  const attack = '</style></title><script>alert(1)</script>" onload="';
  // With no count, the note is printed as the reason, in the title and aria-label attributes as
  // well as in the text.
  const summary = enquiries({ received: null, note: attack }, attack);
  const file = monthlyDocument(
    monthlyData({
      siteName: attack,
      domain: attack,
      note: attack,
      period: { ...summary.period, timeZone: attack },
      enquiries: { current: summary, previous: summary, lastYear: summary },
      releases: [release({ label: attack, date: attack })],
      timelineNotes: [{ date: attack, text: attack }],
    }),
    { ...BRAND, agencyName: attack, footerText: attack },
    '@font-face{}',
  );
  expect(file).toMatch(/^<!doctype html>\n<html lang="en-AU">/);
  expect(file).toContain("font-src data:; base-uri 'none'");
  expect(file).toContain('<meta name="robots" content="noindex, nofollow, noarchive">');
  expect(file).toContain('@font-face{}</style>');
  // The one match is the page's own closing tag; a second would have come from the data.
  expect(file.match(/<\/style>/g)).toHaveLength(1);
  expect(file).not.toMatch(/<script|" onload|https?:|@import|url\(/);
});

test('the client reads the note, the proof of a verdict and dated notes, and nothing that is kept inside', () => {
  const file = monthlyDocument(monthlyData({ note: 'One\ntwo\n\nThree' }), BRAND, '');
  expect(file).toContain(
    '<h2 class="heading">From <bdi>Salt &amp; &lt;Sea&gt;</bdi></h2>\n<p>One\ntwo</p><p>Three</p>',
  );
  // A dot doesn't match a line break, so this passes only while both rows of the proof stand on
  // one line.
  expect(file).toMatch(/14 days before<.*>594<.*14 days after<.*>700</);
  expect(file).toContain('<dt>12 November</dt><dd>Office phones down');
  expect(file).toContain('<footer>Prepared by Salt &amp; &lt;Sea&gt; with Drumel.</footer>');
  // A release's notes are in the data, but the paper prints only its label, date and verdict.
  expect(file).not.toContain('Asked for by Sam');
  // Yellow bars could hardly be seen.
  expect(file).toContain('style="--accent-of-brand:#ffd500;--strong-of-brand:var(--p-ink)"');
});

test('without an identity, releases or a time zone the file says so', () => {
  // The note is a single space, which counts as none once it is trimmed.
  const data = monthlyData({ note: ' ', releases: [], timelineNotes: [], timeZoneSource: 'fallback_utc' });
  const file = monthlyDocument(data, null, '');
  expect(file).toContain('<p class="caption">Monthly report</p>');
  expect(file).toContain('(no time zone set, so UTC is used)');
  expect(file).toContain('No website changes were logged in November 2026.');
  expect(file).not.toMatch(/<footer|From |Worth knowing|class="paper" [^>]*style/);
});

// The two flags are whether the client gets the section and whether it has the "confirmed as
// genuine" sentence. With 13 of 13 waiting that sentence is cut; with 12 of 13 it stays, although
// it says 0.
test.each([
  ['no service was ever set up', { status: 'not_set_up', received: null }, false, false],
  ['the month came before counting began', { status: 'before_tracking', received: null }, true, false],
  ['nobody has judged any yet', { received: 13, awaitingVerdict: 13 }, true, false],
  ['one was lost, and the others wait', { received: 13, awaitingVerdict: 12, lost: 1 }, true, true],
] as const)(
  'where %s, the client reads of no enquiries that mean nothing',
  (_, summary, isTold, isJudged) => {
    // Renamed, since `enquiries` is the fixture's builder here.
    const { enquiries: months } = monthlyData();
    const data = monthlyData({ enquiries: { ...months, current: enquiries(summary) } });
    const file = monthlyDocument(data, BRAND, '');
    expect(file.includes('<h2 class="heading">Enquiries</h2>')).toBe(isTold);
    expect(file.includes('confirmed as genuine')).toBe(isJudged);
    const preview = monthlyPreview(data, BRAND).__html;
    expect(preview).toContain('<h2 class="heading">Enquiries</h2>');
    // The owner's sentences aren't cut, so 13 of 13 waiting still shows the sentence; it is
    // missing only where there is no count.
    expect(preview.includes('confirmed as genuine')).toBe(summary.received !== null);
  },
);
