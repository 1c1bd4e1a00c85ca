import { upsertMetricObservations } from '#engine/storage/workspace/metric-observations.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { SECRETS } from '../secrets/workspace-secrets.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { askPageSpeed, type Device, type PageSpeed } from '../sources/google/page-speed.ts';
import { type Collected, type CollectHelpers, collector } from './collector.ts';

const LONGEST_WAIT_MS = 45_000;

const SOURCE = { name: 'PageSpeed Insights', setting: 'url' } as const;

/** How fast Google finds a home page to load. It takes an API key, and without one a site does without. */
export const pageSpeed = collector(SOURCE, async (site, helpers) => {
  const onPhones = await measurePhones(site, helpers);
  if (onPhones.got !== null) await measure(site, 'desktop', helpers);
  return onPhones;
});

/** The same on phones alone, for somebody who waits for it and has use for the rest without it. */
export const phoneSpeed = collector(SOURCE, (site, helpers) => {
  const signal = AbortSignal.any([helpers.signal, AbortSignal.timeout(LONGEST_WAIT_MS)]);
  return measurePhones(site, { ...helpers, signal });
});

async function measurePhones(site: SiteRow, helpers: CollectHelpers): Promise<Collected> {
  if ((await helpers.service.secrets.read(SECRETS.pagespeed)) === null) return { got: null, missing: [] };
  return { got: inWords(await measure(site, 'mobile', helpers)), missing: [] };
}

async function measure(
  site: SiteRow,
  device: Device,
  { service, runId, signal }: CollectHelpers,
): Promise<PageSpeed> {
  const found = await askPageSpeed(service, site.url, device, signal);
  const { source, lcpMs, inpMs, cls } = found;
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
  return found;
}

function inWords({ source, lcpMs }: PageSpeed): string {
  if (lcpMs === undefined) return 'Google could not tell when the main content shows.';
  const where = source === 'lab' ? "in Google's test" : 'for most visitors';
  return `On phones the main content shows after ${(lcpMs / 1000).toFixed(1)} seconds ${where}. Up to 2.5 is good.`;
}
