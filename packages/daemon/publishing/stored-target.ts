import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import {
  getPublishTargetDetails,
  type PublishTargetDetails,
} from '#engine/storage/workspace/publish-target-details.ts';
import { getPublishTarget, type PublishTargetRow } from '#engine/storage/workspace/publish-targets.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { type PublishPlace, publishPlaceSchema } from '#shared/reports/publish-targets.ts';

export interface StoredTarget extends PublishTargetDetails {
  row: PublishTargetRow;
  /** Null when its settings can't be used as they are stored. */
  place: PublishPlace | null;
}

export function requireTarget(workspace: WorkspaceStore, id: string): StoredTarget {
  const row = getPublishTarget(workspace, id);
  if (!row) throw new AppError('not_found', 'There is no such publish target.', { id });
  return storedTarget(workspace, row);
}

export function storedTarget(workspace: WorkspaceStore, row: PublishTargetRow): StoredTarget {
  return { ...getPublishTargetDetails(workspace, row.id), row, place: placeOf(row) };
}

export function placeOf({ kind, config_json }: PublishTargetRow): PublishPlace | null {
  return publishPlaceSchema.safeParse({ kind, settings: safeJsonObject(config_json) }).data ?? null;
}
