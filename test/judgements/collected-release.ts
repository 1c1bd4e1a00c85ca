import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { createRelease, type ReleaseRow } from '#engine/storage/workspace/releases.ts';
import { addSiteFetch } from '#engine/storage/workspace/site-fetches.ts';
import { addDays, YEAR_OF_WEEKS } from '#shared/calendar-day.ts';
import { addressOf, collectDays, collectedSite } from './collected-site.ts';
import type { OrdinaryRelease } from './ordinary-year.ts';

type Stores = Pick<WorkspaceManager, 'gsc' | 'workspace'>;

/**
 * Adds a release with its site, as the service has them so many final days after it. Of the sixteen months that Google keeps,
 * only the weeks around the release and a year before are collected, which takes a quarter of the time: no verdict reads others.
 */
export function collectedRelease(
  stores: Stores,
  { site, date, pages, history, finalDays, moved }: OrdinaryRelease,
): ReleaseRow {
  const weeks = (from: string) => ({ first: addDays(from, -finalDays), last: addDays(from, finalDays) });
  const [yearBefore, now] = [addDays(date, -YEAR_OF_WEEKS), date].map(weeks) as [Weeks, Weeks];
  const known = { ...now, first: addDays(date, -Math.min(history, finalDays)), shareAtHome: 1 };
  const siteUid = collectedSite(stores, site, known);
  if (history > YEAR_OF_WEEKS) collectDays(stores, siteUid, site, { ...known, ...yearBefore });
  if (moved) {
    const [url, finalUrl] = moved.map((path) => addressOf(site) + path) as [string, string];
    const fetchedAt = `${addDays(date, 7)}T00:00:00Z`;
    addSiteFetch(stores.workspace, { siteUid, target: 'url', url, finalUrl, httpStatus: 200, fetchedAt });
  }
  return createRelease(stores.workspace, {
    siteUid,
    releaseDate: date,
    label: site.slug,
    affectedPrefixes: [...pages],
  });
}

type Weeks = Record<'first' | 'last', string>;
