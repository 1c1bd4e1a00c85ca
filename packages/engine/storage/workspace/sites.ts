/*
 * Reads and writes the rows of the `sites` table in a workspace's database. The ordinary lookups
 * and the list add `NOT_BEING_PURGED`, so a site under removal is hidden from them, whereas the
 * updates match on `site_uid` alone. The updates of single settings open their own `writeTx` and
 * leave other columns as they are; `replaceSite` overwrites the row and relies on a transaction
 * that is already open. Lookups by slug or domain bring the given text into canonical form first,
 * because SQL compares it with the stored text.
 */
import type { z } from 'zod';
import { normalizeDomain } from '#shared/canonical-text.ts';
import type { SiteRecord } from '#shared/daemon-registry/outputs/sites.ts';
import type {
  cadenceModeSchema,
  clientGroupSchema,
  publishPolicySchema,
} from '#shared/daemon-registry/primitives.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { all, flag, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import { NOT_BEING_PURGED } from './site-removal.ts';
import { assertSiteTimeZone } from './site-time-zone.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/**
 * Inferred from the registry's zod schemas, so the values allowed here change together with what
 * those schemas accept.
 */
export type ClientGroup = z.infer<typeof clientGroupSchema>;
export type CadenceMode = z.infer<typeof cadenceModeSchema>;
export type PublishPolicy = z.infer<typeof publishPolicySchema>;

export type SiteRow = SiteRecord;

/**
 * Conditions are joined with AND, and one that is left out does not narrow the list.
 */
export interface SiteFilter {
  clientGroup?: string | undefined;
  hasRepo?: boolean | undefined;
}

/**
 * A null framework or folder means the same as one left out: the stored value stays. An empty
 * string is a value and is written.
 */
export type SiteRepoLink = {
  /** Null unlinks the repository. */
  repoPath: string | null;
} & Optional<{ framework: string | null; appSubdir: string | null }>;

export function getSite(workspace: WorkspaceStore, siteUid: string): SiteRow | null {
  return get(workspace.db, `SELECT * FROM sites WHERE site_uid = :siteUid AND ${NOT_BEING_PURGED}`, {
    siteUid,
  });
}

/** A site even while it is being removed, for the removal itself and the export. */
export function getSiteIncludingHidden(workspace: WorkspaceStore, siteUid: string): SiteRow | null {
  return get(workspace.db, 'SELECT * FROM sites WHERE site_uid = :siteUid', { siteUid });
}

export function getSiteBySlug(workspace: WorkspaceStore, slug: string): SiteRow | null {
  // The slug is trimmed and lowercased before the comparison, so ' Acme ' finds the site stored as
  // 'acme'.
  return get(workspace.db, `SELECT * FROM sites WHERE slug = :slug AND ${NOT_BEING_PURGED}`, {
    slug: canonicalSlug(slug),
  });
}

/** The site of a domain or of any address on it. */
export function getSiteByDomain(workspace: WorkspaceStore, domain: string): SiteRow | null {
  return get(workspace.db, `SELECT * FROM sites WHERE domain = :domain AND ${NOT_BEING_PURGED}`, {
    domain: normalizeDomain(domain),
  });
}

export function listSites(workspace: WorkspaceStore, filter: SiteFilter = {}): SiteRow[] {
  // A null parameter switches its own condition off. An empty client group also becomes null
  // through `||`, so it lists every group instead of none.
  return all(
    workspace.db,
    `SELECT * FROM sites
     WHERE (:clientGroup IS NULL OR client_group = :clientGroup)
       AND (:hasRepo IS NULL OR has_repo = :hasRepo)
       AND ${NOT_BEING_PURGED}
     ORDER BY name`,
    { clientGroup: filter.clientGroup || null, hasRepo: flag(filter.hasRepo) },
  );
}

/**
 * Sets the site's own time zone; null returns it to the workspace's. The service saves it with the site's other
 * settings, in `updateSite`.
 */
export function setSiteTimeZone(
  workspace: WorkspaceStore,
  siteUid: string,
  timeZone: string | null,
): SiteRow | null {
  // Checked before the transaction opens, so a rejected zone leaves the row and its `updated_at`
  // untouched. With an unknown `siteUid` the UPDATE matches nothing and the answer is null.
  assertSiteTimeZone(timeZone);
  return writeTx(workspace.db, () =>
    get(
      workspace.db,
      'UPDATE sites SET time_zone = :timeZone, updated_at = :now WHERE site_uid = :siteUid RETURNING *',
      { siteUid, timeZone, now: isoUtcNow() },
    ),
  );
}

/** Links or unlinks the site's repository. Framework and folder change only when given. */
export function updateSiteRepo(
  workspace: WorkspaceStore,
  siteUid: string,
  link: SiteRepoLink,
): SiteRow | null {
  // `has_repo` is derived from the path in the same statement, so the two cannot disagree after
  // this update. An empty path counts as null and unlinks: '' gives `repo_path` NULL and
  // `has_repo` 0, while framework and folder keep their values.
  return writeTx(workspace.db, () =>
    get(
      workspace.db,
      `UPDATE sites SET repo_path = :repoPath, has_repo = :repoPath IS NOT NULL,
         framework = ifnull(:framework, framework), app_subdir = ifnull(:appSubdir, app_subdir), updated_at = :now
       WHERE site_uid = :siteUid RETURNING *`,
      {
        siteUid,
        repoPath: link.repoPath || null,
        framework: link.framework ?? null,
        appSubdir: link.appSubdir ?? null,
        now: isoUtcNow(),
      },
    ),
  );
}

/** Notes under which address Bing Webmaster Tools lists the site. */
export function linkBingSite(workspace: WorkspaceStore, siteUid: string, bingSiteUrl: string): void {
  // Nothing is answered, so a caller does not learn from this whether the site exists; an unknown
  // `siteUid` changes no row.
  writeTx(workspace.db, () =>
    run(
      workspace.db,
      'UPDATE sites SET bing_site_url = :bingSiteUrl, updated_at = :now WHERE site_uid = :siteUid',
      { siteUid, bingSiteUrl, now: isoUtcNow() },
    ),
  );
}

/** Notes by which rules the site's stored queries are sorted now. */
export function saveRulesetInForce(workspace: WorkspaceStore, siteUid: string, rulesetHash: string): void {
  // `IS NOT` also compares with NULL, so the first hash of a site is written; `<>` would yield
  // NULL there and skip the row. When the hash is unchanged no row is written, and `updated_at`
  // stays as it is in either case.
  writeTx(workspace.db, () =>
    run(
      workspace.db,
      `UPDATE sites SET gsc_ruleset_hash = :rulesetHash
       WHERE site_uid = :siteUid AND gsc_ruleset_hash IS NOT :rulesetHash`,
      { siteUid, rulesetHash },
    ),
  );
}

/** Writes a whole site row over the stored one, inside the caller's transaction, and answers it as stored. */
export function replaceSite(workspace: WorkspaceStore, site: SiteRow): SiteRow {
  // Parameters are named after the columns, so the row can be passed as it is. `updated_at` comes
  // from the given row too, not from the clock. A column missing from this list would keep its
  // stored value, so a new column has to be added here as well.
  const stored = get<SiteRow>(
    workspace.db,
    `UPDATE sites SET
       slug = :slug, name = :name, domain = :domain, url = :url, client_group = :client_group,
       tags_json = :tags_json, sitemap_url = :sitemap_url, legacy_folder = :legacy_folder,
       prospect_expires_at = :prospect_expires_at, has_gbp = :has_gbp, has_local_grid = :has_local_grid,
       has_repo = :has_repo, app_store_id = :app_store_id, linked_aso_slug = :linked_aso_slug,
       cadence_mode = :cadence_mode, repo_path = :repo_path, app_subdir = :app_subdir, framework = :framework,
       publish_policy = :publish_policy, build_config_json = :build_config_json, gsc_property = :gsc_property,
       ga4_property_id = :ga4_property_id, bing_site_url = :bing_site_url,
       cloudflare_zone_id = :cloudflare_zone_id, country_code = :country_code,
       default_location_code = :default_location_code, language_code = :language_code,
       brand_exclude_regex = :brand_exclude_regex, brand_exclude_flags = :brand_exclude_flags,
       key_events_json = :key_events_json, gsc_segmentation_json = :gsc_segmentation_json,
       gsc_ruleset_hash = :gsc_ruleset_hash, monthly_budget_micros = :monthly_budget_micros,
       created_at = :created_at, updated_at = :updated_at, time_zone = :time_zone
     WHERE site_uid = :site_uid RETURNING *`,
    { ...site },
  );
  // The site must exist: without a matching row nothing is returned, and the assertion would hide
  // that from the compiler.
  return stored!;
}

/**
 * Changes only outer spaces and case; whether the result is a permitted slug is decided by
 * `assertSlug`.
 */
export function canonicalSlug(slug: string): string {
  return slug.trim().toLowerCase();
}

/** Short names also stand in links and in names of files. */
export function assertSlug(slug: string): void {
  // One leading letter or digit plus up to 79 further characters makes the limit of 80, counted in
  // code points because of the `u` flag. 'käse-2' passes; '', '-a' and 'a/b' throw. Capitals pass
  // and spaces around the slug do not, since nothing is canonicalised here.
  if (/^[\p{L}\p{N}][\p{L}\p{N}\p{M}._-]{0,79}$/u.test(slug)) return;
  throw new AppError(
    'invalid_input',
    'A short name (slug) is made of letters, digits and hyphens, and has at most 80 of them.',
    { field: 'slug' },
  );
}
