/*
 * Fetches a site's icon, stores its bytes as evidence and records their hash as a metric
 * observation. Reading goes the other way: the newest hash leads to the file, and the file's bytes
 * tell its type. Both directions depend on the same metric key. A site without an icon is an
 * ordinary result and not an error.
 */
import { readFile } from 'node:fs/promises';
import { evidenceBlobPath } from '#engine/storage/evidence-blob-path.ts';
import {
  getMetricObservation,
  upsertMetricObservation,
} from '#engine/storage/workspace/metric-observations.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { saveEvidence } from '../evidence/save-evidence.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import type { PageHead } from '../sources/web/read-head.ts';
import type { CheckHelpers } from './check-site.ts';
import { pictureType } from './picture-type.ts';

const METRIC = 'favicon_blob_sha256';
const MOST_TRIED = 4;
const MAX_BYTES = 500_000;
const TIMEOUT_MS = 10_000;

/** Keeps a site's icon, as evidence that a figure names. */
export async function saveSiteIcon(
  site: SiteRow,
  head: PageHead,
  address: string,
  { service, signal, runId }: CheckHelpers,
): Promise<void> {
  // Finding nothing changes nothing, so an icon stored earlier stays in use.
  const icon = await fetchIcon(service, head, address, signal);
  if (!icon) return;
  const { layout, workspace } = service.stores;
  const siteUid = site.site_uid;
  // The hash is known only from saving, so the bytes are saved before they are compared with the
  // last icon.
  const sha256 = await saveEvidence(layout, icon);
  if (getMetricObservation(workspace, siteUid, METRIC)?.value_text === sha256) return;
  upsertMetricObservation(workspace, {
    siteUid,
    observedDate: dayOfSite(site, new Date()),
    source: 'site',
    metricKey: METRIC,
    valueText: sha256,
    runId,
  });
}

/** The icon that the site last had, or null when none was ever found. */
export async function storedSiteIcon(
  { stores }: Stored,
  siteUid: string,
): Promise<DaemonOutput<'sites.favicon'>> {
  const sha256 = getMetricObservation(stores.workspace, siteUid, METRIC)?.value_text;
  if (!sha256) return null;
  const bytes = await readFile(evidenceBlobPath(stores.layout, sha256)).catch((error) => {
    // A restored backup may lack it.
    if (error.code === 'ENOENT') return null;
    throw error;
  });
  // Null bytes and bytes of no known picture type both end as null for the caller.
  const contentType = bytes && pictureType(bytes);
  return contentType ? { contentType, dataBase64: bytes.toString('base64'), sha256 } : null;
}

/** The first of a site's icons that is a picture. */
async function fetchIcon(
  { http }: ServiceContext,
  { icons }: PageHead,
  address: string,
  signal: AbortSignal,
): Promise<Buffer | null> {
  // Other schemes, such as data:, are dropped before the cut and use up no try. Three declared
  // icons and /favicon.ico make the four of MOST_TRIED.
  const declared = icons.filter((icon) => /^https?:/.test(icon)).slice(0, MOST_TRIED - 1);
  for (const url of [...declared, new URL('/favicon.ico', address).href]) {
    try {
      const request = { url, maxBytes: MAX_BYTES, timeoutMs: TIMEOUT_MS, signal };
      const { status, body } = await http.request(request);
      // The bytes decide, so an error page sent with status 200 is passed over.
      if (status === 200 && pictureType(body)) return body;
    } catch (error) {
      // A failed request moves on to the next address. Any other error ends the search.
      if (!(error instanceof HttpFailure)) throw error;
    }
  }
  return null;
}
