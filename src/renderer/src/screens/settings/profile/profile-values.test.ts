import { expect, test } from 'vitest';
import type { SiteRecord } from '#bridge/records/site-record.ts';
import { parseSiteCapUsd, profileChanges, profileValues, siteCapUsdText } from './profile-values.ts';

test.each([
  ['', null],
  [' US$ ', null],
  ['$0', 0],
  ['2.00', 2_000_000],
  ['us$2.5', 2_500_000],
  ['US$ $5', 5_000_000],
  ['.5', 500_000],
  ['2.', 2_000_000],
  ['0.000001', 1],
])('a cap typed as "%s" is %j micros', (text, micros) => {
  expect(parseSiteCapUsd(text)).toEqual({ ok: true, micros });
});

test.each(['1.2345678', '1,000', '-1', '1e3', '2 dollars'])('"%s" is no cap', (text) => {
  expect(parseSiteCapUsd(` ${text} `)).toEqual({
    ok: false,
    message: expect.stringContaining(`("${text}" is`),
  });
});

test.each([
  [null, ''],
  [0, '0.00'],
  [2_000_000, '2.00'],
  [10_500_000, '10.50'],
  [4_000, '0.004'],
  [1, '0.000001'],
])('a cap of %j micros shows as "%s"', (micros, text) => {
  expect(siteCapUsdText(micros)).toBe(text);
});

test('a save clears what was emptied, and leaves a cap that nobody touched', () => {
  const site = {
    name: 'Acme',
    url: 'https://acme.example',
    client_group: 'prospect',
    repo_path: '/code/acme',
    monthly_budget_micros: null,
  } as SiteRecord;
  const values = profileValues(site);
  const google = { connected: null, lists: null, note: null };
  expect(
    profileChanges(site, { ...values, name: ' Acme Pty ', repoPath: ' ', group: 'own_app' }, google),
  ).toEqual({
    name: 'Acme Pty',
    gsc_property: null,
    ga4_property_id: null,
    brand_exclude_regex: null,
    repo_path: null,
    has_repo: false,
    has_gbp: false,
    has_local_grid: false,
  });
  expect(profileChanges(site, { ...values, cap: '0' }, google)).toMatchObject({ monthly_budget_micros: 0 });
  expect(() => profileChanges(site, { ...values, cap: 'lots' }, google)).toThrow('Nothing was saved.');
});
