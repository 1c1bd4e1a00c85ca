/*
 * Rewrites a prospect's site row as a client's. It reads the row by uid, hidden sites included,
 * refuses one whose group is not `prospect`, lays the input over the stored values and hands the
 * whole row to `replaceSite`. Fields merge in two ways: `??` keeps the stored value where null is
 * no legal input, while `given` also accepts null as a new value.
 */
import type { z } from 'zod';
import type { nonProspectClientGroupSchema } from '#shared/daemon-registry/primitives.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { flag } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import {
  assertSlug,
  type CadenceMode,
  canonicalSlug,
  getSiteIncludingHidden,
  type PublishPolicy,
  replaceSite,
  type SiteRow,
} from './sites.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** What is left out stays as it is. */
export type ProspectPromotionInput = Optional<{
  slug: string;
  name: string;
  /** A local client when left out. */
  clientGroup: z.infer<typeof nonProspectClientGroupSchema>;
  cadenceMode: CadenceMode;
  hasGbp: boolean;
  hasLocalGrid: boolean;
  /** Null unlinks the repository. */
  repoPath: string | null;
  appSubdir: string | null;
  framework: string | null;
  publishPolicy: PublishPolicy;
  gscProperty: string | null;
  ga4PropertyId: string | null;
  monthlyBudgetMicros: number | null;
  tags: string[];
}>;

/** Turns a prospect into a client's site in place, so that all its evidence stays with it. */
export function promoteProspectToClient(
  workspace: WorkspaceStore,
  siteUid: string,
  input: ProspectPromotionInput = {},
): SiteRow {
  // Reading, checking and replacing share one transaction, so the group test and the kept values
  // belong to the very row that is replaced.
  return writeTx(workspace.db, () => {
    const site = getSiteIncludingHidden(workspace, siteUid);
    if (!site) throw new AppError('not_found', `Site ${siteUid} not found.`);
    if (site.client_group !== 'prospect') {
      throw new AppError(
        'conflict',
        `Site "${site.slug}" has client_group "${site.client_group}" and is not a prospect.`,
      );
    }
    const slug = canonicalSlug(input.slug ?? site.slug);
    if (slug === '') throw new AppError('invalid_input', 'Promoted site slug must be non-empty.');
    // A slug equal to the stored one skips this check, so promotion without a rename does not
    // depend on it. It does run when canonicalising alone changed the stored slug.
    if (slug !== site.slug) assertSlug(slug);
    // Settled before the row is built because `has_repo` follows from it: null or an empty path
    // gives 0, any other path 1.
    const repoPath = given(input.repoPath, site.repo_path);
    // `prospect_only` must not outlive the promotion by default, so it becomes `sprint_and_hold`;
    // other stored modes carry over. An explicit `input.cadenceMode` beats both.
    const cadence = site.cadence_mode === 'prospect_only' ? 'sprint_and_hold' : site.cadence_mode;
    return replaceSite(workspace, {
      ...site,
      slug,
      name: input.name ?? site.name,
      client_group: input.clientGroup ?? 'local_client',
      prospect_expires_at: null,
      cadence_mode: input.cadenceMode ?? cadence,
      publish_policy: input.publishPolicy ?? site.publish_policy,
      has_gbp: flag(input.hasGbp) ?? site.has_gbp,
      has_local_grid: flag(input.hasLocalGrid) ?? site.has_local_grid,
      has_repo: repoPath ? 1 : 0,
      repo_path: repoPath,
      app_subdir: given(input.appSubdir, site.app_subdir),
      framework: given(input.framework, site.framework),
      gsc_property: given(input.gscProperty, site.gsc_property),
      ga4_property_id: given(input.ga4PropertyId, site.ga4_property_id),
      monthly_budget_micros: given(input.monthlyBudgetMicros, site.monthly_budget_micros),
      tags_json: input.tags ? JSON.stringify(input.tags) : site.tags_json,
      updated_at: isoUtcNow(),
    });
  });
}

/** Null is a value here: it clears the setting. */
function given<Value>(value: Value | undefined, kept: Value): Value {
  // With `??` here, `repoPath: null` would fall back to the stored path and never unlink it.
  // given(null, '/a') is null, given(undefined, '/a') is '/a'.
  return value === undefined ? kept : value;
}
