import { get } from '#engine/storage/query.ts';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { DAY_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { sumOf } from '#shared/sum.ts';
import { eachSite } from '../collect/each-site.ts';
import { onceOnline } from '../collect/once-online.ts';
import type { DueTask } from '../jobs/due-task.ts';
import type { Stored } from '../service-context.ts';
import { visitRivals } from './visit-rivals.ts';

/** Half a day short of a week, so that it stays the same day of the week. */
const AGAIN_MS = 6.5 * DAY_MS;
/** Some rivals let no crawler in, so that no visit shows when they were last asked. */
const PAUSE_MS = 0.5 * DAY_MS;

/** Looks at the pages of each site's rivals once a week. */
export const weeklyRivalVisits: DueTask = {
  name: 'weekly_rival_visits',
  goesOnInDoubt: true,
  isDue: (lastDone, service) =>
    (lastDone === null || Math.abs(Date.now() - lastDone.getTime()) >= PAUSE_MS) &&
    sitesDue(service).length > 0,
  run: (helpers) =>
    onceOnline(helpers, async () => {
      const visits = await eachSite(sitesDue(helpers.service), 'left_out', helpers, (siteUid) =>
        visitRivals(siteUid, helpers),
      );
      return {
        competitorDiffsChecked: sumOf(visits, ({ checked }) => checked),
        competitorDiffsChanged: sumOf(visits, ({ changed }) => changed),
      };
    }),
};

function sitesDue({ stores }: Stored): string[] {
  const { workspace } = stores;
  const now = Date.now();
  const week = { since: isoUtcNow(new Date(now - AGAIN_MS)), now: isoUtcNow(new Date(now)) };
  const isDue = ({ site_uid: siteUid, cadence_mode: cadence }: SiteRow) =>
    // Prospects are looked at once, to win them as clients.
    cadence !== 'prospect_only' &&
    get<{ due: 0 | 1 }>(
      workspace.db,
      `SELECT
         EXISTS (
           SELECT 1 FROM rank_observations WHERE site_uid = :siteUid AND top3_competitors_json <> '[]'
         ) AND NOT EXISTS (
           -- One in the future is of a clock that has been set right since.
           SELECT 1 FROM page_content_hashes
           WHERE site_uid = :siteUid AND subject = 'competitor' AND observed_at BETWEEN :since AND :now
         ) AS due`,
      { siteUid, ...week },
    )!.due === 1;
  return listSites(workspace)
    .filter(isDue)
    .map(({ site_uid }) => site_uid);
}
