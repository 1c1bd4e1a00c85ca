import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { type ReleaseRow, releasePages } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { addDays, isIsoDate } from '#shared/calendar-day.ts';
import { freezeHolds } from '#shared/releases/active-freeze.ts';
import type { ReleaseVerdictCard } from '#shared/releases/release-verdict-card.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { searchPropertyOf } from '../sites/search-property.ts';
import { METHOD } from './metric-tests.ts';
import { daysUntil, type ReadBack, readBack } from './read-back.ts';
import { releaseDays } from './release-days.ts';
import { signedReadBack } from './signed-read-back.ts';

/** How a release did by the figures there are now. Null for one whose date is none, as an older record may have it. */
export function readBackNow(
  gsc: GscStore,
  site: SiteRow,
  release: ReleaseRow,
  windowDays?: number,
): ReadBack | null {
  const releaseDate = release.release_date;
  if (!isIsoDate(releaseDate)) return null;
  const property = searchPropertyOf(gsc, site);
  const longest = METHOD.max_window_days;
  const [first, last] = [addDays(releaseDate, -longest), addDays(releaseDate, longest)];
  return readBack({
    releaseDate,
    days: property ? releaseDays(gsc, site, property, releasePages(release), first, last) : [],
    dataThrough: property?.dataThrough ?? null,
    today: dayOfSite(site, new Date()),
    windowDays,
  });
}

/** The card of a release: as it was signed off, or as things stand now. */
export function verdictCard(gsc: GscStore, site: SiteRow, release: ReleaseRow): ReleaseVerdictCard | null {
  if (release.verdict === null) {
    const now = readBackNow(gsc, site, release);
    return now && cardOf(site, release, now);
  }
  const signed = signedReadBack(release);
  const isProvisional = release.verdict_is_final === 0;
  const now = isProvisional ? readBackNow(gsc, site, release) : null;
  const hasBaseline = (now?.preKnownDays ?? 0) >= METHOD.min_window_days;
  // The property may know nothing of the days before, and so nothing that could stand against what was signed.
  if (now?.isFinal && hasBaseline) {
    return cardOf(site, release, now, {
      evidenceSource: 'reevaluated',
      provisionalSignedVerdict: release.verdict,
    });
  }
  const today = dayOfSite(site, new Date());
  return cardOf(
    site,
    release,
    { ...signed, daysUntilReady: daysUntil(signed.readyDate, today) },
    { evidenceSource: signed.method === null ? 'signed_legacy' : 'signed' },
  );
}

export function cardOf(
  site: SiteRow,
  release: ReleaseRow,
  evidence: ReadBack,
  source: Partial<Pick<ReleaseVerdictCard, 'evidenceSource' | 'provisionalSignedVerdict'>> = {},
): ReleaseVerdictCard {
  return {
    ...evidence,
    releaseId: release.id,
    label: release.label,
    releaseDate: release.release_date,
    commitSha: release.commit_sha,
    affectedPrefixes: releasePages(release),
    freezeActive: freezeHolds(release, dayOfSite(site, new Date())),
    postCrawlReadDate: release.post_crawl_read_date,
    signedAt: release.verdict_signed_at,
    evidenceSource: 'live',
    provisionalSignedVerdict: null,
    ...source,
  };
}
