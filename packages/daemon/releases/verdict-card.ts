/*
 * Turns a release into the card that shows how it did. An unsigned release is read back from the
 * current figures, and a signed one is shown from its stored evidence, unless it was signed
 * provisionally and a final read-back with enough days before the release has since become
 * possible. Both ways end in the same card builder, which adds the release's own facts and says
 * where the evidence came from.
 */
import { type ReleaseRow, releasePages } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { addDays, isIsoDate, YEAR_OF_WEEKS } from '#shared/calendar-day.ts';
import { freezeHolds } from '#shared/releases/active-freeze.ts';
import type { ReleaseVerdictCard } from '#shared/releases/release-verdict-card.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { type JudgedSite, sharesItsWeeks } from './judged-site.ts';
import { METHOD } from './metric-tests.ts';
import { daysUntil, type ReadBack, readBack } from './read-back.ts';
import { signedReadBack } from './signed-read-back.ts';

const ANOTHER_RELEASE =
  'Another release touched the same pages within these weeks, so a change may be its doing.';

/** People may find a new page only after months. */
const LONGEST_OF_NEW_PAGES = 84;

/** How a release did by the figures there are now. Null for one whose date is none, as an older record may have it. */
export function readBackNow(judged: JudgedSite, release: ReleaseRow, windowDays?: number): ReadBack | null {
  const { site, property, days } = judged;
  const releaseDate = release.release_date;
  if (!isIsoDate(releaseDate)) return null;
  const touched = { pages: releasePages(release), releaseDate };
  // The reach is the same on both sides of the release: with 84 days, the figures run from 84 days
  // before it to 84 days after.
  const longest = days?.isOfNewPages(touched) ? LONGEST_OF_NEW_PAGES : METHOD.max_window_days;
  const [first, last] = [addDays(releaseDate, -longest), addDays(releaseDate, longest)];
  const yearBefore = [first, last].map((day) => addDays(day, -YEAR_OF_WEEKS)) as [string, string];
  const now = readBack({
    releaseDate,
    days: days?.touchedBy(touched, first, last) ?? [],
    dataThrough: property?.dataThrough ?? null,
    today: dayOfSite(site, new Date()),
    windowDays,
    longest,
    untouched: {
      // These are functions, so their days are read only if the read-back asks for them.
      otherPages: () => days?.besides(touched, first, last) ?? [],
      searches: (...period) => days?.bySearches(touched, ...period) ?? [],
      // Last year's days are moved forward by the same span that the period was moved back, so
      // that their dates line up with this year's.
      yearBefore: () =>
        (days?.touchedBy(touched, ...yearBefore) ?? []).map((day) => ({
          ...day,
          date: addDays(day.date, YEAR_OF_WEEKS),
        })),
    },
  });
  // Only the explanation changes here; the verdict and figures stay as they were. The summary is
  // built anew from the general one, so any other text in it would be lost.
  if (!sharesItsWeeks(judged, release, now)) return now;
  return { ...now, method: { ...now.method!, summary: `${METHOD.summary} ${ANOTHER_RELEASE}` } };
}

/** The card of a release: as it was signed off, or as things stand now. */
export function verdictCard(judged: JudgedSite, release: ReleaseRow): ReleaseVerdictCard | null {
  const { site } = judged;
  if (release.verdict === null) {
    const now = readBackNow(judged, release);
    return now && cardOf(site, release, now);
  }
  const signed = signedReadBack(release);
  const isProvisional = release.verdict_is_final === 0;
  // A final sign-off is never recalculated. It leaves this null, which counts as no baseline and
  // leads to the stored evidence below.
  const now = isProvisional ? readBackNow(judged, release) : null;
  const hasBaseline = (now?.preKnownDays ?? 0) >= METHOD.min_window_days;
  // The property may know nothing of the days before, and so nothing that could stand against what was signed.
  if (now?.isFinal && hasBaseline) {
    // The card takes its verdict from the new evidence, so the signed one is passed separately to
    // remain visible.
    return cardOf(site, release, now, {
      evidenceSource: 'reevaluated',
      provisionalSignedVerdict: release.verdict,
    });
  }
  const today = dayOfSite(site, new Date());
  // The days left are counted from today, since a number stored at the sign-off would have gone
  // stale.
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
  // Order matters: the release's own fields override those of the evidence, and the source comes
  // last to replace the defaults for a live, unsigned card.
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
