import { isAbsolute } from 'node:path';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { StoredSegmentation } from '#engine/storage/workspace/site-service-terms.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { SiteInput } from '#engine/storage/workspace/upsert-site.ts';
import { checkBrandTerms } from '#gsc-segments/check-brand-terms.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { distinctTerms } from '#shared/distinct-terms.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { countryCode } from './country-code.ts';
import { SERVICE_AREA_TERMS } from './segmentation.ts';
import { webAddress, withoutLogin } from './site-address.ts';

const MAX_TERM_LENGTH = 120;

/** The settings that adding and changing a site have in common. */
export type SiteSettings = Omit<DaemonInput<'sites.create'>, 'slug' | 'name' | 'domain' | 'url'>;

/** Settings as the store takes them. What is left out stays as `site` has it, or takes its default on a new one. */
export function storedSettings(settings: SiteSettings, site: SiteRow | null): Partial<SiteInput> {
  const {
    clientGroup,
    tags,
    sitemapUrl,
    hasGbp,
    hasLocalGrid,
    hasRepo,
    repoPath,
    appSubdir,
    framework,
    publishPolicy,
    cadenceMode,
    gscProperty,
    ga4PropertyId,
    bingSiteUrl,
    countryCode,
    defaultLocationCode,
    languageCode,
    brandExcludeRegex,
    brandExcludeFlags,
    keyEvents,
    gscSegmentation,
    serviceAreaTerms,
    serviceTerms,
    monthlyBudgetMicros,
    ...others
  } = settings;
  // A setting that is left out here would be accepted and dropped. This line doesn't compile before it is named above,
  // and lint refuses it there until it is stored below.
  others satisfies Record<string, never>;
  return {
    client_group: clientGroup,
    tags: tags,
    sitemap_url: sitemapAddress(sitemapUrl),
    has_gbp: hasGbp,
    has_local_grid: hasLocalGrid,
    has_repo: hasRepo,
    repo_path: codeFolder(repoPath, site),
    app_subdir: appSubdir,
    framework: framework,
    publish_policy: publishPolicy,
    cadence_mode: cadenceMode,
    gsc_property: gscProperty && withoutLogin(gscProperty),
    ga4_property_id: ga4PropertyId,
    bing_site_url: bingSiteUrl && withoutLogin(bingSiteUrl),
    country_code: country(countryCode),
    default_location_code: defaultLocationCode,
    language_code: languageCode,
    brand_exclude_regex: brandTerms(brandExcludeRegex, brandExcludeFlags, site),
    brand_exclude_flags: brandExcludeFlags,
    key_events: keyEvents,
    gsc_segmentation: segmentation(gscSegmentation, serviceAreaTerms, site),
    service_terms: serviceTerms,
    monthly_budget_micros: monthlyBudgetMicros,
  };
}

/**
 * A path that starts anywhere else would start from wherever the service happened to be started. One that came with a
 * backup from another system stays until it is changed: the form sends it with every other change.
 */
function codeFolder(repoPath: SiteSettings['repoPath'], site: SiteRow | null): string | null | undefined {
  if (!repoPath?.trim() || isAbsolute(repoPath) || repoPath === site?.repo_path) return repoPath;
  throw new AppError(
    'invalid_input',
    `"${repoPath}" is not the whole path of a folder.`,
    { field: 'repoPath' },
    "Choose the code folder in the site's settings.",
  );
}

function sitemapAddress(sitemapUrl: SiteSettings['sitemapUrl']): string | null | undefined {
  return sitemapUrl?.trim() === '' ? null : sitemapUrl && webAddress(sitemapUrl, 'sitemapUrl');
}

function country(typed: SiteSettings['countryCode']): string | null | undefined {
  if (!typed?.trim()) return typed === undefined ? undefined : null;
  const code = countryCode(typed);
  if (code) return code;
  throw new AppError(
    'invalid_input',
    `"${typed}" is not a country.`,
    { field: 'countryCode' },
    'Give its code, such as "aus".',
  );
}

function brandTerms(
  typed: SiteSettings['brandExcludeRegex'],
  flags: SiteSettings['brandExcludeFlags'],
  site: SiteRow | null,
): string | null | undefined {
  const given = typed === undefined ? undefined : typed?.trim() || null;
  const terms = given === undefined ? site?.brand_exclude_regex : given;
  if (terms && (given !== undefined || flags !== undefined)) {
    checkBrandTerms(terms, flags ?? site?.brand_exclude_flags ?? 'i');
  }
  return given;
}

/** The places where the business works are kept among the rules, and may be given with them or alone. */
function segmentation(
  gscSegmentation: SiteSettings['gscSegmentation'],
  serviceAreaTerms: SiteSettings['serviceAreaTerms'],
  site: SiteRow | null,
): StoredSegmentation | null | undefined {
  if (serviceAreaTerms === undefined) return gscSegmentation;
  const areas = distinctTerms(serviceAreaTerms ?? []);
  if (areas.some((area) => area.length > MAX_TERM_LENGTH)) {
    throw new AppError('invalid_input', `A service area can be at most ${MAX_TERM_LENGTH} characters.`, {
      field: 'serviceAreaTerms',
    });
  }
  const given = gscSegmentation === undefined ? safeJsonObject(site?.gsc_segmentation_json) : gscSegmentation;
  const { [SERVICE_AREA_TERMS]: _replaced, ...others } = given ?? {};
  const rules = areas.length > 0 ? { ...others, [SERVICE_AREA_TERMS]: areas } : others;
  return Object.keys(rules).length > 0 ? rules : null;
}
