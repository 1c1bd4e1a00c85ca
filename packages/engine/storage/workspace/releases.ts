import type { z } from 'zod';
import type { SiteReleaseRecord } from '#shared/daemon-registry/outputs/releases.ts';
import type {
  releaseDetectionSourceSchema,
  releaseVerdictSchema,
} from '#shared/daemon-registry/primitives.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

export type ReleaseVerdict = z.infer<typeof releaseVerdictSchema>;
export type ReleaseDetectionSource = z.infer<typeof releaseDetectionSourceSchema>;

export type ReleaseRow = SiteReleaseRecord;

export interface NewRelease
  extends Optional<{
    commitSha: string | null;
    detectionSource: ReleaseDetectionSource;
    /** For a merged pull request, the ids of the Work Orders it carries. */
    issues: readonly unknown[];
    affectedPrefixes: readonly string[];
    postCrawlReadDate: string | null;
    freezeActive: boolean;
    notes: string | null;
  }> {
  siteUid: string;
  releaseDate: string;
  label: string;
}

export type VerdictSignOff = Optional<{ signedAt: string; liftFreeze: boolean; notes: string }>;

export function createRelease(workspace: WorkspaceStore, release: NewRelease): ReleaseRow {
  return writeTx(
    workspace.db,
    () =>
      get<ReleaseRow>(
        workspace.db,
        `INSERT INTO site_releases (site_uid, release_date, label, commit_sha, detection_source, issues_json,
           affected_prefixes_json, post_crawl_read_date, freeze_active, notes)
         VALUES (:siteUid, :releaseDate, :label, :commitSha, :detectionSource, :issues,
           :affectedPrefixes, :postCrawlReadDate, :freezeActive, :notes)
         RETURNING *`,
        {
          siteUid: release.siteUid,
          releaseDate: release.releaseDate,
          label: release.label,
          commitSha: release.commitSha || null,
          detectionSource: release.detectionSource ?? 'manual',
          issues: JSON.stringify(release.issues ?? []),
          affectedPrefixes: JSON.stringify(release.affectedPrefixes ?? []),
          postCrawlReadDate: release.postCrawlReadDate ?? null,
          freezeActive: release.freezeActive ? 1 : 0,
          notes: release.notes ?? null,
        },
      )!,
  );
}

export function getRelease(workspace: WorkspaceStore, id: number): ReleaseRow | null {
  return get(workspace.db, 'SELECT * FROM site_releases WHERE id = :id', { id });
}

/** The releases of one site, or of every site, newest first. */
export function listReleases(workspace: WorkspaceStore, siteUid: string | null = null): ReleaseRow[] {
  return all(
    workspace.db,
    // Written out rather than compared with null, so that the index on the site serves.
    `SELECT * FROM site_releases ${siteUid === null ? '' : 'WHERE site_uid = :siteUid'}
     ORDER BY release_date DESC, id DESC`,
    siteUid === null ? {} : { siteUid },
  );
}

/** The pages that a release touched, as it names them: mostly by their paths. */
export function releasePages({
  affected_prefixes_json,
}: Pick<ReleaseRow, 'affected_prefixes_json'>): string[] {
  return JSON.parse(affected_prefixes_json);
}

/** Switches a release's route freeze on or off. Without a day, the read-back day stays. */
export function setReleaseFreeze(
  workspace: WorkspaceStore,
  id: number,
  freezeActive: boolean,
  readBackDay: string | null = null,
): ReleaseRow | null {
  return writeTx(workspace.db, () =>
    get<ReleaseRow>(
      workspace.db,
      `UPDATE site_releases
       SET freeze_active = :freezeActive, post_crawl_read_date = coalesce(:readBackDay, post_crawl_read_date)
       WHERE id = :id RETURNING *`,
      { id, freezeActive: freezeActive ? 1 : 0, readBackDay },
    ),
  );
}

/** Adds a Work Order and its pages to a release that ships several, and calls it by all of them. */
export function addToRelease(
  workspace: WorkspaceStore,
  { id, issues_json, affected_prefixes_json }: ReleaseRow,
  { workOrderId, pages, label }: { workOrderId: string; pages: readonly string[]; label: string },
): void {
  const joined = (json: string, more: readonly string[]) =>
    JSON.stringify([...new Set([...(JSON.parse(json) as unknown[]), ...more])]);
  writeTx(workspace.db, () =>
    run(
      workspace.db,
      `UPDATE site_releases SET label = :label, issues_json = :issues, affected_prefixes_json = :pages
       WHERE id = :id`,
      { id, label, issues: joined(issues_json, [workOrderId]), pages: joined(affected_prefixes_json, pages) },
    ),
  );
}

/** Moves a release to the day on which it went live. What was known of its read-back was that of another day. */
export function moveRelease(
  workspace: WorkspaceStore,
  id: number,
  releaseDate: string,
  readBackDay: string | null,
): ReleaseRow | null {
  return writeTx(workspace.db, () =>
    get<ReleaseRow>(
      workspace.db,
      `UPDATE site_releases
       SET release_date = :releaseDate, post_crawl_read_date = :readBackDay, verdict_ready_date = NULL,
         verdict_is_final = NULL
       WHERE id = :id RETURNING *`,
      { id, releaseDate, readBackDay },
    ),
  );
}

/** Records whether and when the read-back verdict can be read. Answers whether anything changed. */
export function setReleaseReadiness(
  workspace: WorkspaceStore,
  id: number,
  readiness: { isFinal: boolean; readyDate: string | null },
): boolean {
  const changed = writeTx(workspace.db, () =>
    run(
      workspace.db,
      `UPDATE site_releases SET verdict_is_final = :isFinal, verdict_ready_date = :readyDate
       WHERE id = :id AND (verdict_is_final IS NOT :isFinal OR verdict_ready_date IS NOT :readyDate)`,
      { id, isFinal: readiness.isFinal ? 1 : 0, readyDate: readiness.readyDate },
    ),
  );
  return changed > 0;
}

/** Signs a verdict, over an earlier one if there is one. */
export function signOffReleaseVerdict(
  workspace: WorkspaceStore,
  id: number,
  verdict: ReleaseVerdict,
  metrics: unknown,
  { signedAt = isoUtcNow(), liftFreeze = false, notes }: VerdictSignOff = {},
): ReleaseRow | null {
  return writeTx(workspace.db, () =>
    get<ReleaseRow>(
      workspace.db,
      `UPDATE site_releases
       SET verdict = :verdict, verdict_metrics_json = :metrics, verdict_signed_at = :signedAt,
         freeze_active = iif(:liftFreeze, 0, freeze_active), notes = coalesce(:notes, notes)
       WHERE id = :id RETURNING *`,
      {
        id,
        verdict,
        metrics: JSON.stringify(metrics),
        signedAt,
        liftFreeze: liftFreeze ? 1 : 0,
        notes: notes ?? null,
      },
    ),
  );
}
