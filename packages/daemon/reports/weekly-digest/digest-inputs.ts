/*
 * Gathers what a site's weekly report is made from, and decides whether those figures are complete
 * enough to make it. The search figures come first, as their last day sets the week for the
 * visits, and the week before is counted back from there. The result of digestInputs is then
 * handed to isWeekComplete together with the Monday in question.
 */
import { getPropertyDays } from '#engine/storage/warehouse/property-days.ts';
import { releasePages } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { addDays } from '#shared/calendar-day.ts';
import type { SiteReleases } from '#shared/daemon-registry/outputs/releases.ts';
import { freezeHolds } from '#shared/releases/active-freeze.ts';
import { awaitsDeployment } from '#shared/releases/awaits-deployment.ts';
import { type WeeklyEvents, type WeeklyInputs, weeklySearch } from '#shared/reports/weekly/weekly-inputs.ts';
import { organicTraffic } from '../../insight/timeline/organic-traffic.ts';
import type { ServiceContext } from '../../service-context.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { searchPropertyOf } from '../../sites/search-property.ts';

/** On a Monday Google has finished the Thursday before, wherever that Monday is. */
const MOST_DAYS_BEHIND = 4;

/** The same figures from which the window makes its report. */
export async function digestInputs(
  { stores: { workspace }, storeWork }: Pick<ServiceContext, 'stores' | 'storeWork'>,
  site: SiteRow,
): Promise<WeeklyInputs> {
  const siteUid = site.site_uid;
  const [investigation, releases] = await Promise.all([
    storeWork.read('investigation', { siteUid, days: 7, now: new Date() }),
    storeWork.read('siteReleases', siteUid),
  ]);
  const search = weeklySearch(site, investigation);
  const week = { days: 7, limit: 3 };
  // Both sources should tell of the same seven days. Without search figures no end is passed, and
  // organicTraffic settles the week itself.
  const endDate = search.current?.endDate;
  const traffic = organicTraffic(workspace, site, { ...week, ...(endDate && { endDate }) });
  // The earlier week ends on the day before this one starts: for 5 to 11 December, that is 4
  // December.
  const earlier = organicTraffic(workspace, site, { ...week, endDate: addDays(traffic.startDate, -1) });
  return { site, search, traffic, earlier, events: eventsOf(site, releases), offline: false };
}

/**
 * Whether every linked source has all seven days, and they are those that a Monday's report is about. Those before Google
 * first showed the site count too, as waiting brings nothing more of them.
 */
export function isWeekComplete(
  { gsc }: Pick<ServiceContext['stores'], 'gsc'>,
  site: SiteRow,
  { traffic }: WeeklyInputs,
  monday: string,
): boolean {
  const { startDate, endDate } = traffic;
  const property = searchPropertyOf(gsc, site);
  // Without a property this stays empty, so a site that names one in gsc_property is not complete.
  const collected = property ? getPropertyDays(gsc, property, startDate, endDate) : [];
  const hasSearch = Boolean(site.gsc_property?.trim());
  const hasVisits = traffic.state !== 'not_linked';
  // A site with neither source never passes. For Monday 2026-12-14 the week must end on 2026-12-10
  // or later; the dates compare as text because they are written year first.
  return (
    (hasSearch || hasVisits) &&
    endDate >= addDays(monday, -MOST_DAYS_BEHIND) &&
    (!hasSearch || collected.length === 7) &&
    (!hasVisits || traffic.knownDays === 7)
  );
}

function eventsOf(site: SiteRow, { releases, verdictCards, activeFreeze }: SiteReleases): WeeklyEvents {
  const today = dayOfSite(site, new Date());
  const cards = new Map(verdictCards.map((card) => [card.releaseId, card]));
  return {
    siteUid: site.site_uid,
    activeFreeze,
    releases: releases.map((release) => {
      // Not every release needs a card. Where there is one, its answer on the freeze stands, even
      // if it is false; otherwise the freeze is worked out for today on the site's own calendar.
      const card = cards.get(release.id);
      return {
        ...release,
        affected_prefixes: releasePages(release),
        freeze_active: card?.freezeActive ?? freezeHolds(release, today),
        awaitingDeployment: awaitsDeployment(release, card),
      };
    }),
  };
}
