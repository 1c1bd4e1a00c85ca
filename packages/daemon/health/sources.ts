/*
 * Judges how a site stands with Search Console, Google Analytics and page speed. A source that was
 * asked is judged by its last result; for the first two, one that wasn't is judged by the figures
 * already stored. Those two then look at the figures once more, which can turn a finding into
 * attention. Each result may carry a target that leads to the setting to change.
 */
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { plainDate } from '#shared/plain-date.ts';
import { analytics } from '../collect/analytics/analytics.ts';
import { analyticsProperty } from '../collect/analytics/analytics-property.ts';
import { lastDayWithVisits, stoppedVisitsInWords } from '../collect/analytics/last-visits.ts';
import { pageSpeed } from '../collect/page-speed.ts';
import { searchConsole } from '../collect/search-console/search-console.ts';
import {
  hasStopped,
  type LastingProblem,
  type SourceResult,
  sourceResult,
} from '../collect/source-result.ts';
import type { Stored } from '../service-context.ts';
import { searchPropertyOf } from '../sites/search-property.ts';
import { uncountedInWords } from '../sites/uncounted-address.ts';
import { type CheckResult, signInSetting, siteSetting } from './health-check.ts';

export function searches({ stores }: Stored, site: SiteRow): CheckResult {
  const setting = siteSetting(site, 'gsc_property');
  // A property of nothing but spaces counts as not linked. The state is off and not unknown, so it
  // doesn't keep the site from being called well.
  if (!site.gsc_property?.trim()) {
    return { state: 'off', detail: 'No Search Console property is linked.', target: setting };
  }
  const dataThrough = searchPropertyOf(stores.gsc, site)?.dataThrough ?? null;
  const result = sourceResult({ stores }, site, searchConsole);
  const found = wasAsked(result) ? judge(result, setting) : collected('Search Console', dataThrough);
  // A stopped or paused source keeps its own reason and target, which this notice would otherwise
  // replace.
  const uncounted =
    found.state === 'stopped' || found.paused ? null : uncountedInWords(stores.workspace, site);
  // The order of the spreads matters: the finding's times stay, while state, detail and target
  // give way to the notice. A null spreads to nothing.
  return {
    dataThrough,
    ...found,
    ...(uncounted && { state: 'attention', detail: uncounted, target: setting }),
  };
}

export function visits({ stores }: Stored, site: SiteRow): CheckResult {
  const property = analyticsProperty(site);
  const setting = siteSetting(site, 'ga4_property_id');
  if (property === null) {
    return { state: 'off', detail: 'No Google Analytics property is linked.', target: setting };
  }
  // This is the last day with visits and not the last day collected, so it stands still when a tag
  // goes missing even though collecting still succeeds.
  const dataThrough = lastDayWithVisits(stores.workspace, site.site_uid, property);
  const result = sourceResult({ stores }, site, analytics);
  const found = wasAsked(result) ? judge(result, setting) : collected('Google Analytics', dataThrough);
  // Only an ok finding is looked at again. One at attention keeps its own detail here, unlike in
  // searches, where the notice replaces it.
  const stopped =
    dataThrough !== null && found.state === 'ok' && !found.paused
      ? stoppedVisitsInWords(stores.workspace, site.site_uid, property, dataThrough)
      : null;
  return { dataThrough, ...found, ...(stopped && { state: 'attention', detail: stopped }) };
}

export function speed({ stores }: Stored, site: SiteRow): CheckResult {
  const setting = signInSetting(inboxFocus.pagespeedKey);
  const result = sourceResult({ stores }, site, pageSpeed);
  // Null has to be told apart before wasAsked, which is false for it too: no result means not
  // measured yet, while a result with nothing got and nothing missing means there was no key.
  if (!result) return { state: 'unknown', detail: 'How fast the home page loads has not been measured yet.' };
  if (wasAsked(result)) return judge(result, setting);
  const detail = 'Not measured, since no PageSpeed Insights key was saved. Google gives one for free.';
  return { state: 'off', detail, target: setting };
}

/** A source that the site didn't use at the time had nothing to say. */
function wasAsked(result: SourceResult | null): result is SourceResult {
  // One missing entry is enough, so a source that failed outright, with got null, still counts as
  // asked.
  return result !== null && (result.got !== null || result.missing.length > 0);
}

/** Figures may also have come with a site's history, before its first snapshot. */
function collected(source: string, dataThrough: string | null): CheckResult {
  // Gives no times, as no attempt is known; healthCheck fills them in as null.
  return dataThrough === null
    ? { state: 'unknown', detail: `Nothing has been collected from ${source} yet.` }
    : { state: 'ok', detail: `Collected up to ${plainDate(dataThrough)}.` };
}

/** How it stands with a source that was asked, and the setting that says what it is asked for. */
function judge(result: SourceResult, setting: InboxTarget): CheckResult {
  const { got, missing, at, lastSuccessAt, resumeAfter } = result;
  // A got of null becomes an empty list that flat drops, so the detail starts with the first
  // missing text and no stray space.
  const finding = {
    detail: [got ?? [], missing.map(({ text }) => text)].flat().join(' '),
    lastAttemptAt: at,
    lastSuccessAt,
  };
  if (missing.length === 0) return { ...finding, state: 'ok' };
  // Comes before hasStopped, so a source that waits to resume is shown as paused and not as
  // stopped. It stays ok if it ever succeeded and is unknown if it never did.
  if (resumeAfter) return { ...finding, state: lastSuccessAt === null ? 'unknown' : 'ok', paused: true };
  // The check also narrows the type, so that problem can index PLACES. For example, unauthorized
  // leads to the Google sign-in, while forbidden is null there and falls back to the source's own
  // setting.
  return hasStopped(result)
    ? { ...finding, state: 'stopped', target: PLACES[result.problem] ?? setting }
    : { ...finding, state: 'attention' };
}

/** Where a person sets right what doesn't pass by itself. Null stands for the source's own setting. */
const PLACES: Readonly<Record<LastingProblem, InboxTarget | null>> = {
  unauthorized: signInSetting(inboxFocus.googleSignIn),
  secret_store_locked: signInSetting(inboxFocus.keyring),
  secret_store_unavailable: signInSetting(inboxFocus.keyring),
  conflict: signInSetting(null),
  forbidden: null,
  not_found: null,
  invalid_input: null,
};
