import { z } from 'zod';
import { upsertMetricObservations } from '#engine/storage/workspace/metric-observations.ts';
import { linkBingSite, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { BingSyncResult } from '#shared/daemon-registry/outputs/local-sources.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { bareHost } from '#shared/google-properties.ts';
import { utcDay } from '#shared/stored-time.ts';
import { SECRETS } from '../../secrets/workspace-secrets.ts';
import type { ServiceContext } from '../../service-context.ts';
import { requireSite } from '../../sites/require-site.ts';
import { askBing } from '../../sources/bing/ask-bing.ts';

/** "/Date(1728975600000-0700)/": an instant in UTC, and how far the calendar that names its day is from there. */
const dayForm = z.string().transform((text, context) => {
  const [, ms, sign, hours, minutes] = /^\/Date\((-?\d+)(?:([+-])(\d\d)(\d\d))?\)\/$/.exec(text) ?? [];
  const offset = (Number(hours ?? 0) * 60 + Number(minutes ?? 0)) * (sign === '-' ? -1 : 1);
  const day = new Date(Number(ms) + offset * MINUTE_MS);
  if (!Number.isNaN(day.getTime())) return utcDay(day);
  context.addIssue('This is no date.');
  return z.NEVER;
});
const count = z.number().int().min(0);

const ownSite = z.object({ Url: z.string(), IsVerified: z.boolean() });
const trafficDay = z.object({ Date: dayForm, Clicks: count, Impressions: count });
const crawlDay = z.object({ Date: dayForm, InIndex: count });

/** Stores what Bing tells of a site, day by day, and answers the latest of it. */
export async function syncBing(
  { stores: { workspace }, secrets, http, events }: ServiceContext,
  siteUid: string,
): Promise<BingSyncResult> {
  const site = requireSite(workspace, { siteUid });
  const apiKey = await secrets.read(SECRETS.bing);
  if (apiKey === null) return notSynced(siteUid, 'add its API key in Settings.');
  const own = await askBing(http, apiKey, 'GetUserSites', ownSite);
  const siteUrl = addressThere(
    own.filter(({ IsVerified }) => IsVerified).map(({ Url }) => Url),
    site,
  );
  if (!siteUrl) {
    const isFolder = (URL.parse(site.url)?.pathname ?? '/') !== '/';
    const wanted = site.bing_site_url?.trim() || (isFolder ? site.url : site.domain);
    return notSynced(
      siteUid,
      `the saved key reaches no verified site at ${wanted}. Verify it there, then sync again.`,
    );
  }
  if (siteUrl !== site.bing_site_url) linkBingSite(workspace, siteUid, siteUrl);

  const traffic = await askBing(http, apiKey, 'GetRankAndTrafficStats', trafficDay, siteUrl);
  const crawls = await askBing(http, apiKey, 'GetCrawlStats', crawlDay, siteUrl);
  const figure = (observedDate: string, metricKey: string, valueNum: number) => ({
    siteUid,
    observedDate,
    metricKey,
    valueNum,
    source: 'bing',
    provenance: { siteUrl },
  });
  upsertMetricObservations(workspace, [
    ...traffic.flatMap(({ Date: day, Clicks, Impressions }) => [
      figure(day, 'bing_clicks', Clicks),
      figure(day, 'bing_impressions', Impressions),
    ]),
    ...crawls.map(({ Date: day, InIndex }) => figure(day, 'bing_indexed_pages', InIndex)),
  ]);
  // They are shown beside what AI assistants make of the site.
  events.invalidate('visibility', siteUid);
  const lastDay = latest(traffic);
  return {
    siteUid,
    synced: true,
    indexedPages: latest(crawls)?.InIndex ?? null,
    clicks: lastDay?.Clicks ?? null,
    impressions: lastDay?.Impressions ?? null,
    // Only a file that the owner can export there tells them.
    copilotCitations: null,
  };
}

/**
 * Bing knows a site only by the very address under which it lists it. Where that isn't the linked one, it is found by the
 * site's domain.
 */
function addressThere(
  listed: readonly string[],
  { bing_site_url, domain, url }: SiteRow,
): string | undefined {
  const at = (wanted: string) => listed.find((address) => plainAddress(address) === plainAddress(wanted));
  // A domain's figures aren't those of a site in one of its folders.
  const isWholeSite = (address: string) =>
    bareHost(address) === bareHost(domain) &&
    [address, url].every((each) => URL.parse(each)?.pathname === '/');
  return at(bing_site_url?.trim() || url) ?? at(url) ?? listed.find(isWholeSite);
}

function latest<Row extends { Date: string }>(rows: readonly Row[]): Row | undefined {
  return rows.toSorted((a, b) => a.Date.localeCompare(b.Date)).at(-1);
}

function plainAddress(address: string): string {
  const url = URL.parse(address.includes('://') ? address : `https://${address}`);
  return (url?.href ?? address).replace(/\/+$/, '');
}

function notSynced(siteUid: string, next: string): BingSyncResult {
  return {
    siteUid,
    synced: false,
    reason: `Bing Webmaster Tools was not synced: ${next}`,
    indexedPages: null,
    clicks: null,
    impressions: null,
    copilotCitations: null,
  };
}
