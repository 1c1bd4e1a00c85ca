import { z } from 'zod';
import type { UrlInspectionRunResult } from '#shared/daemon-registry/outputs/live-checks.ts';
import type { ServiceContext } from '../../service-context.ts';
import { askGoogle } from './ask-google.ts';
import { asGoogleSpells } from './search-analytics.ts';

const TIMEOUT_MS = 40_000;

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

/** What Google's index holds of one page. */
export async function inspectUrl(
  service: ServiceContext,
  property: string,
  url: string,
  signal: AbortSignal | undefined,
): Promise<UrlInspectionRunResult['results'][number]> {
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
