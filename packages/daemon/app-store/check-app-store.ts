/*
 * Reads a site's home page, looks its app up with Apple's lookup service, and merges both into one
 * report with a list of issues. The page comes first because it may be what names the app: an id
 * from the caller wins, then the one saved with the site, then one found on the page. A failed
 * request travels on as an HttpFailure value instead of a throw, so that one half can still be
 * reported when the other is lost.
 */
import { z } from 'zod';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { AppStoreCheck } from '#shared/daemon-registry/outputs/local-sources.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { answerText, type HttpClient } from '../sources/http/http-client.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import { appIdIn, readStoreSigns, type StoreSigns } from './read-store-signs.ts';

const LOOKUP = 'https://itunes.apple.com/lookup';
/** Each country has a store of its own, with its own ratings. The second is the one that nearly every app is in. */
const COUNTRIES = ['au', 'us'];
/** The window gives up after a minute. */
const TIMEOUT_MS = 15_000;
const MAX_PAGE_BYTES = 2_000_000;

const lookupSchema = z.object({
  results: z.array(
    z.object({
      trackName: z.string().optional(),
      bundleId: z.string().optional(),
      averageUserRating: z.number().optional(),
      userRatingCount: z.int().optional(),
    }),
  ),
});
type App = z.infer<typeof lookupSchema>['results'][number];

/** How a site's app does in the App Store, and whether the site's home page points to it. */
export async function checkAppStore(
  http: HttpClient,
  site: SiteRow,
  appStoreId: string | undefined,
): Promise<AppStoreCheck> {
  // With `||`, an id of nothing but spaces trims to '' and falls through to the next source. With
  // `??` it would count as given and be refused below.
  const asked = appStoreId?.trim() || site.app_store_id?.trim() || null;
  // The id goes into the lookup's query as it is, so only digits may pass. This throws before
  // anything is requested.
  if (asked !== null && !/^\d{1,20}$/.test(asked)) throw noAppId();
  const signs = await orFailure(readSigns(http, site.url));
  const page = signs instanceof HttpFailure ? null : signs;
  // Links without an id in them give null and are passed over. With a Google Play link first and
  // an App Store link ending in /id123 second, the id is '123'.
  const id =
    asked ?? page?.bannerAppId ?? page?.storeLinks.map(appIdIn).find((found) => found !== null) ?? null;
  // Null stands for two things here, no id to ask for and no store that has it. issuesOfApp tells
  // them apart by the id.
  const found = id === null ? null : await orFailure(findApp(http, id));
  // With neither there is nothing to tell but why.
  if (signs instanceof HttpFailure && (found === null || found instanceof HttpFailure)) throw signs;
  const app = found instanceof HttpFailure ? null : found;
  const { averageUserRating, userRatingCount } = app ?? {};
  return {
    siteUid: site.site_uid,
    appStoreId: id,
    appName: app?.trackName ?? null,
    bundleId: app?.bundleId ?? null,
    // An app that nobody has rated is answered with an average of 0.
    averageRating: userRatingCount ? (averageUserRating ?? null) : null,
    ratingCount: userRatingCount ?? null,
    hasSmartAppBanner: page?.hasBanner ?? null,
    smartAppBannerAppId: page?.bannerAppId ?? null,
    hasSoftwareApplicationJsonLd: page?.hasStructuredData ?? null,
    outboundStoreLinks: page?.storeLinks ?? [],
    issues: [...issuesOfPage(signs, id), ...issuesOfApp(found, id)],
    checkedAtUtc: isoUtcNow(),
  };
}

async function readSigns(http: HttpClient, url: string): Promise<StoreSigns | HttpFailure> {
  const answer = await http.request({ url, maxBytes: MAX_PAGE_BYTES, tooLong: 'cut', timeoutMs: TIMEOUT_MS });
  // An error page has markup of its own. Read for signs, it would be reported as a home page
  // without a banner.
  if (answer.status >= 400) {
    return new HttpFailure('network_error', new URL(answer.url).host, `answers with HTTP ${answer.status}.`);
  }
  return readStoreSigns(answerText(answer), answer.url);
}

/** Null when no store has it. */
async function findApp(http: HttpClient, id: string): Promise<App | null> {
  // The stores are asked one after the other and the first that has the app ends the search, so an
  // app in both gets its ratings from 'au'.
  for (const country of COUNTRIES) {
    const answer = await http.request({
      url: `${LOOKUP}?id=${id}&country=${country}`,
      timeoutMs: TIMEOUT_MS,
    });
    // An empty list of results fits the schema and leads on to the next country. Another status or
    // another shape counts as a failure.
    const read = answer.status === 200 ? lookupSchema.safeParse(parseJson(answerText(answer))) : null;
    if (!read?.success) {
      // Thrown rather than answered with null, which would claim that no store has the app.
      throw new HttpFailure('network_error', 'The App Store', 'gave no answer that can be read.');
    }
    const [app] = read.data.results;
    if (app) return app;
  }
  return null;
}

function issuesOfPage(signs: StoreSigns | HttpFailure, id: string | null): string[] {
  if (signs instanceof HttpFailure) return [`The home page could not be read: ${signs.message}`];
  const { hasBanner, bannerAppId, hasStructuredData } = signs;
  const issues: string[] = [];
  // The order matters, since a missing banner has a null id too. The last case arises only with an
  // id that was given or saved, as otherwise the id is the banner's own: with 111 saved and 222 in
  // the banner, the issue names 222.
  if (!hasBanner) issues.push('The home page has no Smart App Banner.');
  else if (bannerAppId === null) issues.push('The Smart App Banner names no app.');
  else if (bannerAppId !== id) issues.push(`The Smart App Banner offers another app (${bannerAppId}).`);
  if (!hasStructuredData)
    issues.push('The home page has no structured data of the type SoftwareApplication.');
  return issues;
}

function issuesOfApp(found: App | HttpFailure | null, id: string | null): string[] {
  // Has to come before the next test, because without an id nothing was looked up and `found` is
  // null as well.
  if (id === null) return ['No App Store id is known: neither the site nor its home page names one.'];
  if (found === null) return [`The App Store has no app with the id ${id}.`];
  return found instanceof HttpFailure ? [`The app could not be looked up: ${found.message}`] : [];
}

async function orFailure<Result>(work: Promise<Result>): Promise<Result | HttpFailure> {
  try {
    return await work;
  } catch (error) {
    // Errors of another kind are thrown on, so that a fault in the program doesn't pass for a site
    // that can't be reached.
    if (error instanceof HttpFailure) return error;
    throw error;
  }
}

function noAppId(): AppError {
  return new AppError(
    'invalid_input',
    'This is no App Store id.',
    { field: 'appStoreId' },
    "It is the number at the end of the app's address in the App Store.",
  );
}
