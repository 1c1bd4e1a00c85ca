/*
 * Runs the fixture through weeklyReport and checks the three renderings of the result: the whole
 * file, the content it shares with the preview, and the plain text. Most checks look for exact
 * strings, so a change to the markup, the wording or the fixture's figures shows up here.
 */
import { expect, test } from 'vitest';
import { weeklyContent, weeklyHtml, weeklySummary } from './weekly-document.ts';
import { release, weeklyInputs } from './weekly-fixture.ts';
import { weeklyReport } from './weekly-report.ts';

/**
 * Holds characters that HTML must escape; the plain text has to keep them as they are.
 */
const IDENTITY = { enabled: true, agencyName: 'Salt & <Sea>', footerText: '"Call us"' };

test('the file holds just what the preview shows, under an identity whose words stay words', () => {
  const report = weeklyReport(weeklyInputs());
  const file = weeklyHtml(report, IDENTITY);
  const { __html: content } = weeklyContent(report, IDENTITY);
  expect(file.startsWith('<!doctype html><html lang="en-AU"><head><meta charset="utf-8">')).toBe(true);
  expect(file.endsWith(`aria-label="Weekly intelligence report">${content}</article></body></html>`)).toBe(
    true,
  );
  expect(file).not.toMatch(/<script|https?:|@import|url\(/);
  expect(content).toContain('style="border-color:#0f172a"><strong>Salt &amp; &lt;Sea&gt;</strong>');
  expect(content).toContain('footer">&quot;Call us&quot; · Prepared with Drumel</p>');
  expect(content).toContain('<span data-direction="up">+37</span>');
  // The second page's bar: 71 sessions against the leader's 124 is 57.258 of 100.
  expect(content).toContain('<rect width="57.25806451612903" height="2">');

  const lines = weeklySummary(report, IDENTITY).split('\n');
  expect(lines[0]).toBe('Salt & <Sea>');
  // The first measure is the fifth line, after the agency, the title, the dates and the headline.
  expect(lines[4]).toBe('Google clicks · 454 (7/7 days), previously 417 (7/7 days) · +37');
  expect(lines.at(-1)).toBe('"Call us" · Prepared with Drumel');
  expect(weeklySummary(report, null)).toMatch(/^tidewellplumbing/);
  // Asks the content and not the file, whose style sheet names this class whether or not there is
  // a brand.
  expect(weeklyContent(report, { ...IDENTITY, enabled: false }).__html).not.toContain('weekly-brand');
  expect(() => weeklyHtml(report, { ...IDENTITY, accentColor: 'red"' })).toThrow(/accentColor/);
});

test('a day without clicks is told from a day without figures, and a long list says that it is cut', () => {
  const inputs = weeklyInputs();
  // Index 7 is the first day of the latest week. The other 13 of the 14 days have no figure, hence
  // the 13 dashed lines counted below.
  const daily = inputs.search.daily.map((day, at) => ({ ...day, clicks: at === 7 ? 0 : null }));
  const releases = [1, 2, 3, 4, 5].map((id) => release({ id }));
  const { __html: content } = weeklyContent(
    weeklyReport({
      ...inputs,
      search: { ...inputs.search, daily },
      traffic: { ...inputs.traffic, landingPages: inputs.earlier.landingPages },
      events: { ...inputs.events, releases },
    }),
    null,
  );
  expect(content).toContain(
    '<rect x="17" y="54" width="12" height="1" rx="1.2"></rect></svg><span>Mon</span>',
  );
  expect(content.match(/stroke-dasharray/g)).toHaveLength(13);
  expect(content).toContain('<small>—<span> / </span><strong>0</strong></small>');
  expect(content).toContain('<p>Showing 3 of 5 records, active freezes first.</p>');
  expect(content).toContain('No complete landing page data.');
});

test('a client reads where the figures are not of this site alone', () => {
  const { search, traffic, ...inputs } = weeklyInputs();
  const report = weeklyReport({
    ...inputs,
    search: { ...search, whoseSearches: 'Those of other.example too.' },
    traffic: { ...traffic, whoseVisits: 'Those of other.example too.' },
  });
  // Both renderings must carry the caution, yet neither may pass on the sentence that names the
  // other site.
  for (const text of [weeklyContent(report, null).__html, weeklySummary(report, null)]) {
    expect(text).toContain('its clicks and impressions are those of all of them');
    expect(text).toContain('its sessions are those of all of them');
    // It can be another client's.
    expect(text).not.toContain('other.example');
  }
});
