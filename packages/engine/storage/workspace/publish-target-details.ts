import { z } from 'zod';
import { readForm } from '#shared/read-form.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** Before a target's id: the key in `workspace_meta` for what its own table has no columns for. */
const PREFIX = 'publish_target.';

const detailsSchema = z.object({
  /** The one site whose reports it may hold; null for a target from before each had one. */
  siteUid: z.string().nullable(),
  /** Whether the system's keyring was given a secret for it. */
  hasSecret: z.boolean(),
});
export type PublishTargetDetails = z.infer<typeof detailsSchema>;

export function getPublishTargetDetails(workspace: WorkspaceStore, targetId: string): PublishTargetDetails {
  const details = readForm(detailsSchema, workspace.getMeta(PREFIX + targetId));
  return details ?? { siteUid: null, hasSecret: false };
}

export function savePublishTargetDetails(
  workspace: WorkspaceStore,
  targetId: string,
  details: PublishTargetDetails,
): void {
  workspace.setMeta(PREFIX + targetId, JSON.stringify(details));
}

export function deletePublishTargetDetails(workspace: WorkspaceStore, targetId: string): void {
  workspace.deleteMeta(PREFIX + targetId);
}
