import { z } from 'zod';
import type { ServiceContext } from '../../service-context.ts';
import { askGoogle } from './ask-google.ts';
import { googleError, googleProblem } from './google-problems.ts';

/** One run in Google's laboratory, or what a page's (or the whole site's) visitors had over four weeks. */
type FigureSource = 'lab' | 'field_url' | 'field_origin';

export interface PageSpeed {
  source: FigureSource;
  lcpMs?: number | undefined;
  inpMs?: number | undefined;
  cls?: number | undefined;
}

/** What Google calls each device, by the name that the stored figures' keys begin with. */
const DEVICES = {
  mobile: { strategy: 'MOBILE', formFactor: 'PHONE' },
  desktop: { strategy: 'DESKTOP', formFactor: 'DESKTOP' },
} as const;
export type Device = keyof typeof DEVICES;

/** Google loads the page several times before it answers. */
const TIMEOUT_MS = 120_000;

/** How fast Google finds a page to load: for its visitors where there are enough of them, else in a test. */
export async function askPageSpeed(
  service: ServiceContext,
  address: string,
  device: Device,
  signal: AbortSignal,
): Promise<PageSpeed> {
  const url = new URL(address).href;
  const visitors = { service, device, signal };
  const { lighthouseResult: lab } = await askGoogle(service, 'pageSpeed', {
    path: '/pagespeedonline/v5/runPagespeed',
    query: { url, strategy: DEVICES[device].strategy, category: 'PERFORMANCE' },
    form: labForm,
    timeoutMs: TIMEOUT_MS,
    tries: 2,
    signal,
  });
  const fault = lab.runtimeError?.code ?? 'NO_ERROR';
  if (fault !== 'NO_ERROR') throw googleError('page_failed', { said: fault });
  const { href, origin } = new URL(lab.finalUrl ?? url);
  return (
    (await visitorFigures({ url: href }, 'field_url', visitors)) ??
    (await visitorFigures({ origin }, 'field_origin', visitors)) ?? {
      source: 'lab',
      lcpMs: lab.audits['largest-contentful-paint']?.numericValue,
      cls: lab.audits['cumulative-layout-shift']?.numericValue,
    }
  );
}

/** Null for a page with too few visitors, and for a key that is only good for the laboratory. */
async function visitorFigures(
  page: { url: string } | { origin: string },
  source: FigureSource,
  { service, device, signal }: { service: ServiceContext; device: Device; signal: AbortSignal },
): Promise<PageSpeed | null> {
  try {
    const { record } = await askGoogle(service, 'chromeUxReport', {
      path: '/v1/records:queryRecord',
      body: { ...page, formFactor: DEVICES[device].formFactor },
      form: visitorForm,
      signal,
    });
    return {
      source,
      lcpMs: record.metrics.largest_contentful_paint?.percentiles.p75,
      inpMs: record.metrics.interaction_to_next_paint?.percentiles.p75,
      cls: record.metrics.cumulative_layout_shift?.percentiles.p75,
    };
  } catch (error) {
    if (['not_found', 'api_off', 'key_refused'].includes(googleProblem(error) ?? '')) return null;
    throw error;
  }
}

const auditForm = z.object({ numericValue: z.number().optional() }).optional();

const labForm = z.object({
  /** Anything else means that there is no result. */
  captchaResult: z.literal('CAPTCHA_NOT_NEEDED').optional(),
  lighthouseResult: z.object({
    finalUrl: z.url().optional(),
    runtimeError: z.object({ code: z.string() }).optional(),
    audits: z
      .object({ 'largest-contentful-paint': auditForm, 'cumulative-layout-shift': auditForm })
      .default({}),
  }),
});

/** Google writes some of these numbers as texts. */
const percentileForm = z.object({ percentiles: z.object({ p75: z.coerce.number() }) }).optional();

const visitorForm = z.object({
  record: z.object({
    metrics: z.object({
      largest_contentful_paint: percentileForm,
      interaction_to_next_paint: percentileForm,
      cumulative_layout_shift: percentileForm,
    }),
  }),
});
