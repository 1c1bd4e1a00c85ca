import { normalizeDomain } from '#shared/canonical-text.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { flag, get } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import { moveOwnSearches } from './rank-observations.ts';
import { isBeingPurged, purgePendingFor, removalConflict } from './site-removal.ts';
import { type StoredSegmentation, splitServiceTerms, writeServiceTerms } from './site-service-terms.ts';
import { assertSiteTimeZone } from './site-time-zone.ts';
import { assertSlug, canonicalSlug, replaceSite, type SiteRow } from './sites.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** Settings that null clears. */
const CLEARABLE = [
  'sitemap_url',
  'legacy_folder',
  'prospect_expires_at',
  'repo_path',
  'app_store_id',
  'linked_aso_slug',
  'app_subdir',
  'framework',
  'gsc_property',
  'ga4_property_id',
  'bing_site_url',
  'cloudflare_zone_id',
  'country_code',
  'brand_exclude_regex',
  'gsc_ruleset_hash',
  'monthly_budget_micros',
  'time_zone',
] as const;

/** Settings that always have a value: null leaves it as it is. */
type Lasting = Pick<
  SiteRow,
  | 'client_group'
  | 'cadence_mode'
  | 'publish_policy'
  | 'default_location_code'
  | 'language_code'
  | 'brand_exclude_flags'
>;

/** What is left out stays as it is, or takes its default on a new site. */
export type SiteInput = { slug: string; name: string; url: string } & Optional<
  Pick<SiteRow, (typeof CLEARABLE)[number]> & { [Column in keyof Lasting]: Lasting[Column] | null } & {
    site_uid: string;
    /** Taken from `url` when left out. */
    domain: string;
    tags: string[];
    has_gbp: boolean;
    has_local_grid: boolean;
    /** Follows the repository path when left out. */
    has_repo: boolean;
    build_config: Record<string, unknown>;
    key_events: unknown[];
    /** Null means the default rules. */
    gsc_segmentation: StoredSegmentation | null;
    service_terms: string[] | null;
  }
>;

/**
 * Adds a site, or changes the one that has this id, else this domain, else this slug. Callers that mean to add
 * one ask `getSiteByDomain` and `getSiteBySlug` first, so that they change no other site unawares.
 */
export function upsertSite(workspace: WorkspaceStore, input: SiteInput): SiteRow {
  assertSiteTimeZone(input.time_zone);
  const domain = normalizeDomain(input.domain || input.url);
  if (domain === '') throw new AppError('invalid_input', 'Site domain is required.');
  const slug = canonicalSlug(input.slug);
  if (slug === '') throw new AppError('invalid_input', 'Site slug is required.');
  const rules = splitServiceTerms(input.gsc_segmentation, input.service_terms);
  const now = isoUtcNow();

  return writeTx(workspace.db, () => {
    const found = findSite(workspace, input.site_uid, domain, slug);
    if (slug !== found?.slug) assertSlug(slug);
    const siteUid = found?.site_uid ?? (input.site_uid || uuidv7());
    if (
      isBeingPurged(workspace, siteUid) ||
      purgePendingFor(workspace, slug, domain, input.site_uid ?? null)
    ) {
      throw removalConflict();
    }
    const site =
      found ?? addPlainSite(workspace, { siteUid, slug, domain, name: input.name, url: input.url, now });
    const settings = { ...site, ...givenSettings(input) };
    const stored = replaceSite(workspace, {
      ...settings,
      slug,
      domain,
      name: input.name,
      url: input.url,
      client_group: input.client_group ?? site.client_group,
      cadence_mode: input.cadence_mode ?? site.cadence_mode,
      publish_policy: input.publish_policy ?? site.publish_policy,
      default_location_code: input.default_location_code ?? site.default_location_code,
      language_code: input.language_code ?? site.language_code,
      brand_exclude_flags: input.brand_exclude_flags ?? site.brand_exclude_flags,
      has_gbp: flag(input.has_gbp) ?? site.has_gbp,
      has_local_grid: flag(input.has_local_grid) ?? site.has_local_grid,
      has_repo: flag(input.has_repo) ?? repoFlag(site, settings.repo_path),
      tags_json: jsonOf(input.tags) ?? site.tags_json,
      build_config_json: jsonOf(input.build_config) ?? site.build_config_json,
      key_events_json: jsonOf(input.key_events) ?? site.key_events_json,
      gsc_segmentation_json:
        rules.segmentation === undefined ? site.gsc_segmentation_json : jsonOf(rules.segmentation),
      updated_at: now,
    });
    const [from, to] = [site.default_location_code, stored.default_location_code];
    if (from !== to) moveOwnSearches(workspace, siteUid, { from, to });
    if (rules.serviceTerms !== undefined) writeServiceTerms(workspace, siteUid, rules.serviceTerms);
    return stored;
  });
}

function findSite(
  { db }: WorkspaceStore,
  siteUid: string | undefined,
  domain: string,
  slug: string,
): SiteRow | null {
  return get(
    db,
    `SELECT * FROM sites WHERE site_uid = :siteUid OR domain = :domain OR slug = :slug
     ORDER BY site_uid = :siteUid DESC, domain = :domain DESC LIMIT 1`,
    { siteUid: siteUid ?? '', domain, slug },
  );
}

/** The schema's defaults are those of a new site. */
function addPlainSite(
  { db }: WorkspaceStore,
  site: { siteUid: string; slug: string; domain: string; name: string; url: string; now: string },
): SiteRow {
  const added = get<SiteRow>(
    db,
    `INSERT INTO sites (site_uid, slug, name, domain, url, created_at, updated_at)
     VALUES (:siteUid, :slug, :name, :domain, :url, :now, :now) RETURNING *`,
    site,
  );
  return added!;
}

function givenSettings(input: SiteInput): Partial<SiteRow> {
  return Object.fromEntries(
    CLEARABLE.filter((column) => input[column] !== undefined).map((column) => [column, input[column]]),
  );
}

/** A linked path means a repository, an unlinked one none; without either the flag stands as the owner set it. */
function repoFlag(site: SiteRow, repoPath: string | null): 0 | 1 {
  if (repoPath) return 1;
  return site.repo_path ? 0 : site.has_repo;
}

function jsonOf(value: object | null | undefined): string | null {
  return value ? JSON.stringify(value) : null;
}
