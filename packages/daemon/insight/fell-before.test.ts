import { expect, test } from 'vitest';
import { saveAlert } from '#engine/storage/workspace/alerts.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { periodsEnding } from '#shared/history/periods.ts';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { searchedSite } from '#test/support/searched-site.ts';
import { searchPropertyOf } from '../sites/search-property.ts';
import { fellBefore } from './fell-before.ts';

const LAST = '2026-12-04';

test.each([
  ['half the clicks of the year before', 20, 10, '2026-06-01', null, true],
  ['half the clicks since the latest period began', 20, 10, '2026-11-07', null, false],
  ['a somewhat better year before', 15, 10, '2026-06-01', null, false],
  ['an alert from before the latest period', 10, 10, LAST, ['clicks', '2026-10-20'], true],
  ['an alert of these weeks', 10, 10, LAST, ['clicks', '2026-11-29'], false],
  ['an alert for impressions alone', 10, 10, LAST, ['impressions', '2026-10-20'], false],
] as const)('%s: %d clicks a day, then %d', async (_what, before, now, from, alert, isExpected) => {
  const stores = await openWorkspace();
  const siteUid = searchedSite(stores, 'north', {
    last: LAST,
    count: 420,
    day: (date) => ({ clicks: date < from ? before : now }),
  });
  if (alert) {
    const [metric, day] = alert;
    const at = `${day}T00:00:00Z`;
    saveAlert(stores.workspace, {
      ...{ alert_key: 'drop', site_uid: siteUid, kind: 'traffic_drop', detector: 'traffic_drop' },
      ...{ severity: 'high', state: 'open', cleared_at: null, occurrence: 1 },
      ...{ first_seen_at: at, last_seen_at: at, opened_at: at, updated_at: at },
      evidence_json: JSON.stringify({ drops: [{ metric }] }),
    });
  }
  const property = searchPropertyOf(stores.gsc, getSite(stores.workspace, siteUid)!)!;
  expect(fellBefore(stores, property, periodsEnding(LAST, 28))).toBe(isExpected);
});
