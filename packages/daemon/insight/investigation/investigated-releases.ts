import { type ReleaseRow, releasePages } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { isIsoDate } from '#shared/calendar-day.ts';
import type { TwoPeriods } from '#shared/history/periods.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import { activeFreeze } from '#shared/releases/active-freeze.ts';
import { releaseCoversPage, releaseNamesPages } from '#shared/releases/route-freeze.ts';
import type { Investigation, InvestigationRelease } from '#shared/search/investigation.ts';
import { sum } from '#shared/sum.ts';

/** The releases within two adjoining periods, newest first, each with its pages and those investigated that it touched. */
export function investigatedReleases(
  releases: readonly ReleaseRow[],
  { previous, current }: TwoPeriods,
  { site, pages, today }: { site: SiteRow; pages: readonly string[]; today: string },
): InvestigationRelease[] {
  return releases
    .filter(({ release_date: day }) => isIsoDate(day) && day >= previous.startDate && day <= current.endDate)
    .map((release) => {
      const prefixes = releasePages(release);
      const wholeSite = !releaseNamesPages(prefixes);
      const freeze = activeFreeze([release], today);
      const touched = pages.filter((page) => releaseCoversPage(prefixes, URL.parse(page)?.pathname ?? page));
      return {
        id: String(release.id),
        title: release.label,
        date: release.release_date,
        frozen: freeze.active,
        until: freeze.until,
        wholeSite,
        pages: wholeSite ? [] : [...new Set([...prefixes.flatMap(addressOn(site)), ...touched])],
      };
    });
}

type Daily = Investigation['daily'];

/**
 * The clicks of the first days of each period, up to the latest release: a decline that was there already has another
 * cause. Null without such days, or when any of them is missing.
 */
export function beforeLatestRelease(
  releases: readonly InvestigationRelease[],
  daily: Daily,
  { previous, current }: TwoPeriods,
): Investigation['autopsy']['beforeLatestRelease'] {
  const latest = releases.find(({ date }) => date > current.startDate);
  if (!latest) return null;
  const after = daily.filter(({ date }) => date >= current.startDate && date < latest.date);
  const before = daily.filter(({ date }) => date >= previous.startDate).slice(0, after.length);
  const [previousClicks, currentClicks] = [before, after].map(total) as [number | null, number | null];
  if (previousClicks === null || currentClicks === null) return null;
  return { releaseDate: latest.date, days: after.length, previousClicks, currentClicks };
}

function total(days: Daily): number | null {
  const known = days.map(({ clicks }) => clicks).filter((clicks) => clicks !== null);
  return known.length === days.length ? sum(known) : null;
}

/** A release keeps paths, and sometimes whole addresses. */
function addressOn({ url }: SiteRow): (page: string) => string[] {
  return (page) => {
    const parsed = parsePageUrl(page);
    const address = parsed && URL.parse(parsed.path + parsed.search, url);
    return address ? [address.href] : [];
  };
}
