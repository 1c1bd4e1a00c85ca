import { z } from 'zod';
import { upsertMetricObservations } from '#engine/storage/workspace/metric-observations.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { SECRETS } from '../secrets/workspace-secrets.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { askGoogle } from '../sources/google/ask-google.ts';
import { googleError, googleProblem } from '../sources/google/google-problems.ts';
import { type Collected, type CollectHelpers, collector } from './collector.ts';

/** One run in Google's laboratory, or what a page's (or the whole site's) visitors had over four weeks. */
type FigureSource = 'lab' | 'field_url' | 'field_origin';

interface Figures {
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
type Device = keyof typeof DEVICES;

/** Google loads the page several times before it answers. */
const TIMEOUT_MS = 120_000;
const LONGEST_WAIT_MS = 45_000;

const SOURCE = { name: 'PageSpeed Insights', setting: 'url' } as const;

/** How fast Google finds a home page to load. It takes an API key, and without one a site does without. */
export const pageSpeed = collector(SOURCE, async (site, helpers) => {
  const onPhones = await measurePhones(site, helpers);
  if (onPhones.got !== null) keep(site, 'desktop', await measure(site, 'desktop', helpers), helpers);
  return onPhones;
});

/** The same on phones alone, for somebody who waits for it and has use for the rest without it. */
export const phoneSpeed = collector(SOURCE, (site, helpers) => {
  const signal = AbortSignal.any([helpers.signal, AbortSignal.timeout(LONGEST_WAIT_MS)]);
  return measurePhones(site, { ...helpers, signal });
});

async function measurePhones(site: SiteRow, helpers: CollectHelpers): Promise<Collected> {
  if ((await helpers.service.secrets.read(SECRETS.pagespeed)) === null) return { got: null, missing: [] };
  const phones = await measure(site, 'mobile', helpers);
  keep(site, 'mobile', phones, helpers);
  return { got: inWords(phones), missing: [] };
}

function keep(
  site: SiteRow,
  device: Device,
  { source, lcpMs, inpMs, cls }: Figures,
  { service, runId }: CollectHelpers,
): void {
  const observation = {
    siteUid: site.site_uid,
    observedDate: dayOfSite(site, new Date()),
    source: 'psi',
    provenance: { source },
    runId,
  };
  const figures = Object.entries({ lcp_ms: lcpMs, inp_ms: inpMs, cls }).flatMap(([key, valueNum]) =>
    valueNum === undefined ? [] : { ...observation, metricKey: `${device}_${key}`, valueNum },
  );
  upsertMetricObservations(service.stores.workspace, figures);
}

function inWords({ source, lcpMs }: Figures): string {
  if (lcpMs === undefined) return 'Google could not tell when the main content shows.';
  const where = source === 'lab' ? "in Google's test" : 'for most visitors';
  return `On phones the main content shows after ${(lcpMs / 1000).toFixed(1)} seconds ${where}.`;
}

async function measure(site: SiteRow, device: Device, helpers: CollectHelpers): Promise<Figures> {
  const { service, signal } = helpers;
  const url = new URL(site.url).href;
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
    (await visitorFigures({ url: href }, device, 'field_url', helpers)) ??
    (await visitorFigures({ origin }, device, 'field_origin', helpers)) ?? {
      source: 'lab',
      lcpMs: lab.audits['largest-contentful-paint']?.numericValue,
      cls: lab.audits['cumulative-layout-shift']?.numericValue,
    }
  );
}

/** Null for a page with too few visitors, and for a key that is only good for the laboratory. */
async function visitorFigures(
  page: { url: string } | { origin: string },
  device: Device,
  source: FigureSource,
  { service, signal }: CollectHelpers,
): Promise<Figures | null> {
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
