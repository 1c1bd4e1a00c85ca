import { expect, test } from 'vitest';
import { openWorkspace } from '../support/open-workspace.ts';
import { collectedSite } from './collected-site.ts';
import { type MadeUpSite, weekly } from './made-up-site.ts';
import { releaseJudge } from './release-on-day.ts';

const PLUMBER: MadeUpSite = {
  slug: 'plumber',
  kind: 'trade',
  clicks: 40,
  pages: { '/': 0.45, '/drains/': 0.35, '/about/': 0.2 },
};
const NEIGHBOUR: MadeUpSite = { slug: 'florist', kind: 'trade', clicks: 40, growth: 30, pages: { '/': 1 } };

test('from spring over Christmas to Easter, releases are judged by what they did', async () => {
  const stores = await openWorkspace();
  const period = { first: '2024-10-01', last: '2026-05-10' };
  const verdictOn = releaseJudge(
    stores,
    collectedSite(stores, PLUMBER, { ...period, neighbours: [NEIGHBOUR] }),
  );
  const releases = (pages: string[], times: number) =>
    weekly('2025-10-15', 26).map((date) => verdictOn({ date, pages, times }, 28));
  const calls = (verdicts: string[], call: string) => verdicts.filter((verdict) => verdict === call).length;
  for (const pages of [['/drains/'], []]) {
    const idle = releases(pages, 1);
    expect(calls(idle, 'worked') + calls(idle, 'regressed')).toBeLessThanOrEqual(2);
  }
  // Some of them go live when nobody searches for a plumber.
  const gains = releases(['/drains/'], 1.7);
  expect(calls(gains, 'worked')).toBeGreaterThan(13);
  expect(calls(gains, 'regressed')).toBe(0);
});
