import { mock } from 'node:test';
import { trafficDrop } from '#daemon/alerts/detectors/traffic-drop.ts';
import { listAlerts } from '#daemon/alerts/list-alerts.ts';
import { saveJudgement } from '#daemon/alerts/save-judgement.ts';
import type { ServiceContext } from '#daemon/service-context.ts';
import { openAlerts } from '#engine/storage/workspace/alerts.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { sumOf } from '#shared/sum.ts';
import { collectDays, collectedSite } from '#test/judgements/collected-site.ts';
import type { Change, MadeUpSite } from '#test/judgements/made-up-site.ts';
import type { Benchmark } from './support/benchmark.ts';
import { openForJudging } from './support/judged-sites.ts';

const FIRST = '2024-08-01';
const YEAR = { first: '2025-09-01', last: '2026-08-31' };
/** Google finishes a day so much later. */
const DAYS_BEHIND = 3;
const CLICKS = [1, 5, 20, 60];
const PAGES = { '/': 0.6, '/blocked-drains/': 0.4 };

/** Searched for from June to September alone. */
const WINTRY: Change[] = [
  { from: '2024-10-01', to: '2025-05-31', times: 0, shown: 0 },
  { from: '2025-10-01', to: '2026-05-31', times: 0, shown: 0 },
];
const LAUNCHED: Change = { from: FIRST, to: '2025-10-31', times: 0, shown: 0 };

/** What happens to some sites each, and from how many clicks a day that can be seen. */
const STORIES: Record<string, { changes: Change[]; leastClicks?: number }> = {
  idle: { changes: [] },
  quiet: { changes: [] },
  steady: { changes: [] },
  summery: { changes: [{ from: '2025-12-01', to: '2026-02-28', times: 2.5, shown: 2.5 }] },
  wintry: { changes: WINTRY },
  launched: { changes: [LAUNCHED] },
  gone: { changes: [{ from: '2026-04-14', times: 0, shown: 0 }] },
  sunk: { changes: [{ from: '2026-04-14', times: 1 / 3, sinks: 4 }], leastClicks: 5 },
  'launched-gone': { changes: [LAUNCHED, { from: '2026-04-14', times: 0, shown: 0 }] },
  'wintry-sunk': { changes: [...WINTRY, { from: '2026-08-05', times: 0.1, sinks: 4 }], leastClicks: 5 },
};
const LOSSES = ['gone', 'sunk', 'launched-gone', 'wintry-sunk'];

export default {
  name: 'Watch the clicks of some sites through a year',
  aim: 'at most 1 false alarm for 4 sites, and 9 of 10 losses still open up to 20 weeks later',
  async measure() {
    using opened = await openForJudging();
    const { stores } = opened;
    const service = { stores } as ServiceContext;
    // A property that was linked after an alert has nothing to do with it.
    mock.timers.enable({ apis: ['Date'], now: Date.parse(YEAR.first) });
    const sites = Object.entries(STORIES).flatMap(([story, { changes, leastClicks = 0 }]) =>
      CLICKS.filter((clicks) => clicks >= leastClicks).flatMap((clicks) =>
        (['trade', 'office'] as const).map((kind) => {
          const site: MadeUpSite = {
            slug: `${story}-${kind}-${clicks}`,
            kind,
            clicks,
            pages: PAGES,
            changes,
          };
          const days = { first: FIRST, last: addDays(YEAR.first, -1) };
          return { site, story, siteUid: collectedSite(stores, site, days) };
        }),
      ),
    );
    for (const date of datesBetween(YEAR.first, YEAR.last)) {
      mock.timers.setTime(Date.parse(`${addDays(date, DAYS_BEHIND)}T12:00:00Z`));
      joinWrites(stores.workspace.db, () => {
        for (const { site, siteUid } of sites) {
          collectDays(stores, siteUid, site, { first: date, last: date });
          const row = getSite(stores.workspace, siteUid)!;
          const open = openAlerts(stores.workspace, siteUid);
          saveJudgement(service, row, trafficDrop, trafficDrop.judge(service, row, open), open);
        }
      });
    }
    mock.timers.reset();
    const watched = sites.map(({ site, story, siteUid }) => {
      const [alert] = listAlerts(stores.workspace, { siteUid }).alerts;
      return {
        clicks: site.clicks,
        isLoss: LOSSES.includes(story),
        isOpen: alert?.state === 'open',
        alarms: alert?.occurrence ?? 0,
      };
    });
    const [losses, others] = [
      watched.filter(({ isLoss }) => isLoss),
      watched.filter(({ isLoss }) => !isLoss),
    ];
    const open = losses.filter(({ isOpen }) => isOpen).length;
    const alarms = sumOf(others, (site) => site.alarms);
    const byClicks = CLICKS.map((clicks) => {
      const alike = others.filter((site) => site.clicks === clicks);
      return `${sumOf(alike, (site) => site.alarms)} at ${clicks}`;
    });
    return {
      figure: `${alarms} false alarms for ${others.length} sites, ${open} of ${losses.length} losses open`,
      comparison: `false alarms by clicks a day: ${byClicks.join(', ')}`,
      met: alarms <= others.length / 4 && open >= 0.9 * losses.length,
    };
  },
} satisfies Benchmark;
