/*
 * Takes the sites in SITES through weeks of collected days and compares the advice of
 * opportunityReview with whether an alert is open at that moment. For each week toldSites collects
 * the days, sets the clock, judges the traffic, saves the judgement, and only then reads the
 * alerts and the reviews, so both reflect the week just judged. The weeks of all sites come back
 * in one flat list, which the tests filter and count.
 */
import { expect, test } from 'vitest';
import { trafficDrop } from '#daemon/alerts/detectors/traffic-drop.ts';
import { saveJudgement } from '#daemon/alerts/save-judgement.ts';
import { opportunityReview } from '#daemon/insight/review/opportunity-review.ts';
import { openAlerts } from '#engine/storage/workspace/alerts.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { addDays } from '#shared/calendar-day.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { startWorld } from '../world/world.ts';
import { collectDays, collectedSite } from './collected-site.ts';
import type { Change, MadeUpSite } from './made-up-site.ts';

const FROM = '2026-01-25';
const SITES: Partial<MadeUpSite>[] = [
  { clicks: 5 },
  { clicks: 20, kind: 'office' },
  { clicks: 40, readByPrograms: 1 },
  { clicks: 150 },
];

/** What each site is told to do week by week, with whether its clicks have an alert then. */
async function toldSites(changes: Change[], weeks: number) {
  const { service, clock } = await startWorld({ dueTasks: [] });
  const { context } = service;
  const { layout, gsc, workspace } = context.stores;
  const stores = { dataDir: layout.root, gsc, workspace };
  return SITES.flatMap((more, number) => {
    const pages = { '/': 0.4, '/drains/': 0.25, '/hot-water/': 0.2, '/about/': 0.15 };
    const site: MadeUpSite = { slug: `told-${number}`, kind: 'trade', clicks: 0, pages, changes, ...more };
    const siteUid = collectedSite(stores, site, { first: addDays(FROM, -430), last: FROM });
    return Array.from({ length: weeks }, (_, week) => {
      const last = addDays(FROM, 7 * (week + 1));
      collectDays(stores, siteUid, site, { first: addDays(last, -6), last });
      // A date without a time is parsed as midnight UTC, so the twelve hours make it noon, three
      // days after the last collected day.
      const now = new Date(Date.parse(addDays(last, 3)) + 12 * HOUR_MS);
      // The sites share this clock and are played one after another, so it jumps back to the first
      // week whenever the next site begins.
      clock.set(now);
      // Read before the judgement is saved, and handed to both judge and saveJudgement, so that
      // the two start from the same open alerts.
      const known = openAlerts(workspace, siteUid);
      const row = getSite(workspace, siteUid)!;
      saveJudgement(context, row, trafficDrop, trafficDrop.judge(context, row, known), known);
      return {
        hasAlert: openAlerts(workspace, siteUid).length > 0,
        next: opportunityReview(stores, { siteUid, now }).next,
        ofPage: opportunityReview(stores, { siteUid, now, path: '/drains/' }).next,
      };
    });
  });
}

const WAIT = /^(?:Change nothing because of it yet|Look again)/;

test('over a year in which nothing happened, reviews hardly ever tell of a loss', async () => {
  const told = await toldSites([], 52);
  // Four sites over 52 weeks give 208 answers, and 208 / 50 is 4.16, so at most four of them may
  // speak of a loss.
  expect(told.filter(({ next }) => !WAIT.test(next)).length).toBeLessThanOrEqual(told.length / 50);
});

test('beside an alert nobody is told to wait, but for a page of their own choice', async () => {
  const told = await toldSites([{ from: '2026-02-20', times: 0.22, shown: 0.22 }], 12);
  const alerted = told.filter(({ hasAlert }) => hasAlert);
  // Without a lower bound the next check would also pass if no alert had ever been opened. There
  // are 48 answers in all, twelve for each of four sites.
  expect(alerted.length).toBeGreaterThan(8);
  expect(alerted.filter(({ next }) => WAIT.test(next))).toEqual([]);
  expect(told.filter(({ ofPage }) => ofPage.includes('still low'))).toEqual([]);
});
