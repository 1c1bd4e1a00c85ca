import { all } from '../query.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** Before a site's id and a job's: the key in `workspace_meta` for who recorded the job, which its table has no column for. */
const PREFIX = 'site.proof_recorder.';

export function saveProofRecorder(
  workspace: WorkspaceStore,
  siteUid: string,
  itemId: string,
  actor: string,
): void {
  workspace.setMeta(keyOf(siteUid, itemId), actor);
}

export function deleteProofRecorder(workspace: WorkspaceStore, siteUid: string, itemId: string): void {
  workspace.deleteMeta(keyOf(siteUid, itemId));
}

/** Who recorded each job, by its id. Nobody knows it of those stored before this was kept. */
export function listProofRecorders(workspace: WorkspaceStore, siteUid: string): ReadonlyMap<string, string> {
  const before = keyOf(siteUid, '');
  const rows = all<{ id: string; actor: string }>(
    workspace.db,
    `SELECT substr(key, length(:before) + 1) AS id, value AS actor FROM workspace_meta
     WHERE key > :before AND key < :before || char(0x10FFFF)`,
    { before },
  );
  return new Map(rows.map(({ id, actor }) => [id, actor]));
}

function keyOf(siteUid: string, itemId: string): string {
  return `${PREFIX}${siteUid}.${itemId}`;
}
