import { z } from 'zod';
import { bareHost } from '#shared/google-properties.ts';
import type { ServiceContext } from '../../service-context.ts';
import { askGoogle } from './ask-google.ts';

export interface ReadableProperty {
  /** Its name in every request: "sc-domain:northside.com.au" or "https://www.northside.com.au/". */
  siteUrl: string;
  permissionLevel: string | null;
}

export interface AnalyticsProperty {
  propertyId: string;
  displayName: string;
  accountName: string | null;
}

/** Added to the account without a proof that the site is its own, so that Google gives it no figures. */
const UNVERIFIED = /unverified/i;

/** What counts more of a site comes first, and folders come last. */
const REACH = [/^sc-domain:/, /^https:\/\/[^/]+\/$/, /^http:\/\/[^/]+\/$/, /^https:/, /^/];

/**
 * The Search Console properties that the connected account can read. Google lists them in no order, and many accounts
 * have several for one site, of which people take the first.
 */
export async function listSearchProperties(service: ServiceContext): Promise<ReadableProperty[]> {
  const { siteEntry } = await askGoogle(service, 'searchConsole', {
    path: '/webmasters/v3/sites',
    form: z.object({
      siteEntry: z
        .array(z.object({ siteUrl: z.string(), permissionLevel: z.string().optional() }))
        .default([]),
    }),
  });
  return siteEntry
    .map(({ siteUrl, permissionLevel = null }) => ({ siteUrl, permissionLevel }))
    .filter(({ permissionLevel }) => !UNVERIFIED.test(permissionLevel ?? ''))
    .sort(
      (a, b) =>
        // The property of a whole domain can also be one for "www." alone.
        placeInList(a).localeCompare(placeInList(b)) || a.siteUrl.length - b.siteUrl.length,
    );
}

/** Of two that are alike, a domain comes before its subdomains. */
function placeInList({ siteUrl }: ReadableProperty): string {
  const reach = REACH.findIndex((kind) => kind.test(siteUrl));
  return `${reach} ${bareHost(siteUrl).split('.').reverse().join('.')}`;
}

/** The Google Analytics 4 properties that the connected account can read. */
export async function listAnalyticsProperties(service: ServiceContext): Promise<AnalyticsProperty[]> {
  const properties: AnalyticsProperty[] = [];
  let pageToken: string | undefined;
  do {
    const page = await askGoogle(service, 'analyticsAdmin', {
      path: '/v1beta/accountSummaries',
      query: { pageSize: 200, pageToken },
      form: accountPageForm,
    });
    for (const { displayName: accountName = null, propertySummaries } of page.accountSummaries) {
      for (const { property, displayName } of propertySummaries) {
        const propertyId = property.replace('properties/', '');
        properties.push({ propertyId, displayName: displayName ?? propertyId, accountName });
      }
    }
    pageToken = page.nextPageToken;
  } while (pageToken);
  return properties;
}

/** Reads which figures there are, which needs no property and costs nothing of its quota. */
export async function tryAnalyticsData(service: ServiceContext): Promise<void> {
  await askGoogle(service, 'analyticsData', { path: '/v1beta/properties/0/metadata', form: z.object({}) });
}

const accountPageForm = z.object({
  accountSummaries: z
    .array(
      z.object({
        displayName: z.string().optional(),
        propertySummaries: z
          .array(z.object({ property: z.string(), displayName: z.string().optional() }))
          .default([]),
      }),
    )
    .default([]),
  nextPageToken: z.string().optional(),
});
