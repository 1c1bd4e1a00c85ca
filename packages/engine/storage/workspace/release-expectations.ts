import { createHash } from 'node:crypto';
import { z } from 'zod';
import { nonNegativeIntSchema, positiveIntSchema } from '#shared/daemon-registry/primitives.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { hypothesisSchema } from '#shared/history/site-experiments.ts';
import { parseJson } from '#shared/parse-json.ts';
import { joinWrites } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** What the owner expects of a release, with the release as it was then. */
const releaseExpectationSchema = z.strictObject({
  releaseId: positiveIntSchema,
  hypothesis: hypothesisSchema,
  recordedAt: z.iso.datetime(),
  /** The day that was where the site is. */
  recordedDate: z.iso.date(),
  releaseDate: z.iso.date(),
  prefixes: z.array(z.string()),
  property: z.string().nullable(),
  sourceId: nonNegativeIntSchema.nullable(),
  scope: z.string(),
});
export type ReleaseExpectation = z.infer<typeof releaseExpectationSchema>;

/** Before a site's id: the key in `workspace_meta` under which its expectations are kept, for as long as the site is. */
const EXPECTATIONS_PREFIX = 'site.expectations.';

/** What the owner expects of releases, by their ids. */
export function getExpectations(
  workspace: WorkspaceStore,
  siteUid: string,
): ReadonlyMap<number, ReleaseExpectation> {
  const stored = parseJson(workspace.getMeta(EXPECTATIONS_PREFIX + siteUid) ?? '[]');
  const read = z.array(releaseExpectationSchema).safeParse(stored);
  if (read.success) return new Map(read.data.map((each) => [each.releaseId, each]));
  throw new AppError('storage_unavailable', 'The saved hypotheses of this site are damaged.', { siteUid });
}

/** Tells one saved state from another. What a release came to since is no part of it. */
export function expectationRevision(expectation: ReleaseExpectation | undefined): string {
  return createHash('sha256')
    .update(JSON.stringify(expectation ?? null))
    .digest('hex');
}

/** Saves what is expected of a release, or deletes it, unless somebody else did since it was read. */
export function saveExpectation(
  workspace: WorkspaceStore,
  siteUid: string,
  releaseId: number,
  { expectation, revision }: { expectation: ReleaseExpectation | null; revision: string },
): void {
  joinWrites(workspace.db, () => {
    const saved = new Map(getExpectations(workspace, siteUid));
    if (expectationRevision(saved.get(releaseId)) !== revision) {
      throw new AppError('conflict', 'This experiment was changed since you opened it.', {
        reason: 'stale_revision',
      });
    }
    if (expectation) saved.set(releaseId, expectation);
    else saved.delete(releaseId);
    workspace.setMeta(EXPECTATIONS_PREFIX + siteUid, JSON.stringify([...saved.values()]));
  });
}
