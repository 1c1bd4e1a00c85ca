import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { UrlInspectionRunResult } from '#shared/daemon-registry/outputs/live-checks.ts';
import { plainErrorMessage, toPlainAppError } from '#shared/errors/plain-app-error.ts';
import { JobPause } from '../jobs/job.ts';
import { Slots } from '../jobs/slots.ts';
import type { ServiceContext } from '../service-context.ts';
import { googleProblem } from '../sources/google/google-problems.ts';
import { inspectUrl } from '../sources/google/url-inspection.ts';
import { countInspections, INSPECTIONS_A_DAY, inspectionsUsedToday } from './inspection-quota.ts';

export type Inspected = UrlInspectionRunResult['results'][number];

/** An answer takes several seconds, and somebody may be waiting for twenty of them. */
const AT_ONCE = 5;
const PASSING = ['provider_unavailable', 'timeout', 'rate_limited'];
/** What Google may say of one page and not of the next. */
const OF_THE_PAGE: readonly ReturnType<typeof googleProblem>[] = ['no_access', 'bad_request', 'not_found'];

export interface Inspection {
  results: Inspected[];
  /** What kept Google from telling of some of the pages and may pass by itself: the day's limit, or anything else. */
  waitsFor: 'quota' | 'connection' | null;
}

/** Asks Google what it knows of some pages. Those that it didn't tell of say why. */
export async function inspectUrls(
  service: ServiceContext,
  site: SiteRow,
  urls: readonly string[],
  signal?: AbortSignal,
): Promise<Inspection> {
  const property = site.gsc_property?.trim();
  const { control } = service.stores;
  const slots = new Slots(AT_ONCE);
  let waitsFor: Inspection['waitsFor'] = null;
  let stopped: string | null = property ? null : 'The site has no Search Console property.';
  const ask = async (url: string): Promise<Inspected> => {
    if (property && inspectionsUsedToday(control, property) >= INSPECTIONS_A_DAY) {
      stopped ??= QUOTA_USED;
      waitsFor ??= 'quota';
    }
    if (stopped !== null || !property) return unknown(url, stopped ?? '');
    countInspections(control, property, 1);
    try {
      return await inspectUrl(service, property, url, signal);
    } catch (error) {
      if (signal?.aborted) throw error;
      const isUsedUp = error instanceof JobPause && error.reason === 'daily_quota';
      if (isUsedUp) countInspections(control, property, INSPECTIONS_A_DAY);
      const message = isUsedUp ? QUOTA_USED : plainErrorMessage(error);
      if (isUsedUp) waitsFor = 'quota';
      else if (PASSING.includes(toPlainAppError(error).code)) waitsFor = 'connection';
      // What isn't wrong with this page alone would stop the others too.
      if (!OF_THE_PAGE.includes(googleProblem(error))) stopped = message;
      return unknown(url, message);
    }
  };
  const results = await Promise.all(urls.map((url) => slots.take(() => ask(url))));
  return { results, waitsFor };
}

const QUOTA_USED = "Google's daily limit for page inspections is used up.";

function unknown(url: string, error: string): Inspected {
  return {
    url,
    verdict: null,
    coverageState: null,
    indexingState: null,
    googleCanonical: null,
    userCanonical: null,
    canonicalDrift: false,
    error,
  };
}
