/*
 * Stores how a site's submissions are verified, one row a site, and translates between that row
 * and the settings object. Lists are kept as JSON text and the build switch as 0 or 1, so reading
 * and saving have to mirror each other. A site without a row reads as a full set of defaults,
 * which isn't written to the database.
 */
import type { SiteVerificationSettings } from '#shared/daemon-registry/build-verification.ts';
import { get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { ControlStore } from './control-store.ts';

interface SiteVerificationRow {
  site_uid: string;
  /**
   * SQLite has no boolean type, so the switch is stored as a number.
   */
  local_build: 0 | 1;
  scripts_json: string;
  timeout_ms: number;
  env_allowlist_json: string;
  base_branch: string | null;
  ci_provider: SiteVerificationSettings['ciProvider'];
  ci_repo: string | null;
  ci_checks_json: string;
  updated_at: string;
}

/** How the submissions for a site are checked. Nothing is run or asked until the owner has chosen it. */
export function getSiteVerification({ db }: ControlStore, siteUid: string): SiteVerificationSettings {
  const row = get<SiteVerificationRow>(db, 'SELECT * FROM site_verification WHERE site_uid = :siteUid', {
    siteUid,
  });
  // Without a row, the local build is off, no CI provider is set, and the timeout is 300,000 ms,
  // or five minutes. An updatedAt of null tells these defaults from saved settings.
  return {
    siteUid,
    localBuild: row?.local_build === 1,
    scripts: row ? JSON.parse(row.scripts_json) : ['check', 'build'],
    timeoutMs: row?.timeout_ms ?? 300_000,
    envAllowlist: row ? JSON.parse(row.env_allowlist_json) : [],
    baseBranch: row?.base_branch ?? null,
    ciProvider: row?.ci_provider ?? null,
    ciRepo: row?.ci_repo ?? null,
    ciChecks: row ? JSON.parse(row.ci_checks_json) : [],
    updatedAt: row?.updated_at ?? null,
  };
}

/**
 * Replaces the whole row, so a caller that changes one setting must pass the others too. The time
 * in updatedAt is also the caller's to set.
 */
export function saveSiteVerification({ db }: ControlStore, settings: SiteVerificationSettings): void {
  writeTx(db, () =>
    run(
      db,
      `INSERT INTO site_verification (site_uid, local_build, scripts_json, timeout_ms, env_allowlist_json,
         base_branch, ci_provider, ci_repo, ci_checks_json, updated_at)
       VALUES (:siteUid, :localBuild, :scripts, :timeoutMs, :envAllowlist,
         :baseBranch, :ciProvider, :ciRepo, :ciChecks, :updatedAt)
       ON CONFLICT (site_uid) DO UPDATE SET
         local_build = excluded.local_build, scripts_json = excluded.scripts_json,
         timeout_ms = excluded.timeout_ms, env_allowlist_json = excluded.env_allowlist_json,
         base_branch = excluded.base_branch, ci_provider = excluded.ci_provider, ci_repo = excluded.ci_repo,
         ci_checks_json = excluded.ci_checks_json, updated_at = excluded.updated_at`,
      {
        ...settings,
        localBuild: settings.localBuild ? 1 : 0,
        scripts: JSON.stringify(settings.scripts),
        envAllowlist: JSON.stringify(settings.envAllowlist),
        ciChecks: JSON.stringify(settings.ciChecks),
      },
    ),
  );
}
