import { z } from 'zod';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { UrlInspectionRunResult } from '#shared/daemon-registry/outputs/live-checks.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { JobPause } from '../jobs/job.ts';
import type { ServiceContext } from '../service-context.ts';
import { askGoogle } from '../sources/google/ask-google.ts';
import { googleProblem } from '../sources/google/google-problems.ts';
import { asGoogleSpells } from '../sources/google/search-analytics.ts';
import { countInspections, INSPECTIONS_A_DAY, inspectionsUsedToday } from './inspection-quota.ts';

export type Inspected = UrlInspectionRunResult['results'][number];

const TIMEOUT_MS = 60_000;
/** What Google may say of one page and not of the next. */
const OF_THE_PAGE: readonly ReturnType<typeof googleProblem>[] = ['no_access', 'bad_request', 'not_found'];

const answerForm = z.object({
  inspectionResult: z.object({
    indexStatusResult: z.object({
      verdict: z.string().optional(),
      coverageState: z.string().optional(),
      indexingState: z.string().optional(),
      googleCanonical: z.string().optional(),
      userCanonical: z.string().optional(),
    }),
  }),
});

/** Asks Google what it knows of some pages. Those that it didn't tell of say why. */
export async function inspectUrls(
  service: ServiceContext,
  site: SiteRow,
  urls: readonly string[],
  signal?: AbortSignal,
): Promise<Inspected[]> {
  const property = site.gsc_property?.trim();
  const { control } = service.stores;
  const results: Inspected[] = [];
  let stopped: string | null = property ? null : 'The site has no Search Console property.';
  for (const url of urls) {
    if (property && inspectionsUsedToday(control, property) >= INSPECTIONS_A_DAY) stopped ??= QUOTA_USED;
    if (stopped !== null || !property) {
      results.push(unknown(url, stopped ?? ''));
      continue;
    }
    countInspections(control, property, 1);
    try {
      results.push(await inspect(service, property, url, signal));
    } catch (error) {
      if (signal?.aborted) throw error;
      const isUsedUp = error instanceof JobPause && error.reason === 'daily_quota';
      if (isUsedUp) countInspections(control, property, INSPECTIONS_A_DAY);
      const message = isUsedUp ? QUOTA_USED : plainErrorMessage(error);
      results.push(unknown(url, message));
      // The others would fail of the same.
      if (!OF_THE_PAGE.includes(googleProblem(error))) stopped = message;
    }
  }
  return results;
}

export const QUOTA_USED = "Google's daily limit for page inspections is used up.";

async function inspect(
  service: ServiceContext,
  property: string,
  url: string,
  signal: AbortSignal | undefined,
): Promise<Inspected> {
  const { inspectionResult } = await askGoogle(service, 'searchConsole', {
    path: '/v1/urlInspection/index:inspect',
    body: { inspectionUrl: url, siteUrl: asGoogleSpells(property), languageCode: 'en-AU' },
    form: answerForm,
    timeoutMs: TIMEOUT_MS,
    signal,
  });
  const { verdict, coverageState, indexingState, googleCanonical, userCanonical } =
    inspectionResult.indexStatusResult;
  return {
    url,
    verdict: verdict ?? null,
    coverageState: coverageState ?? null,
    indexingState: indexingState ?? null,
    googleCanonical: googleCanonical ?? null,
    userCanonical: userCanonical ?? null,
    canonicalDrift: Boolean(googleCanonical && userCanonical && googleCanonical !== userCanonical),
  };
}

function unknown(url: string, error: string): Inspected {
  return {
    ...{ url, verdict: null, coverageState: null, indexingState: null },
    ...{ googleCanonical: null, userCanonical: null, canonicalDrift: false, error },
  };
}
