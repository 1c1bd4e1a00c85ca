import { createHash } from 'node:crypto';
import { parseJson } from '#shared/parse-json.ts';
import { textsIn } from '#shared/texts-in.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** Before a site's id: the key in `workspace_meta` under which its deleted records are kept, for as long as the site is. */
const DELETED_RECORDS_PREFIX = 'site.deleted_records.';

/** What a fact or a job says, in a form that recognises it again and keeps nothing of it. */
export function digestOf(...says: string[]): string {
  return createHash('sha256').update(JSON.stringify(says)).digest('base64url');
}

/** Remembers what was deleted, so that the file it came from doesn't bring it back. */
export function saveDeletedRecords(
  workspace: WorkspaceStore,
  siteUid: string,
  digests: readonly string[],
): void {
  const all = [...listDeletedRecords(workspace, siteUid), ...digests];
  workspace.setMeta(DELETED_RECORDS_PREFIX + siteUid, JSON.stringify(all));
}

/** Digests of what the deleted records said. Two that said the same are listed twice. */
export function listDeletedRecords(workspace: WorkspaceStore, siteUid: string): string[] {
  return textsIn(parseJson(workspace.getMeta(DELETED_RECORDS_PREFIX + siteUid) ?? '[]'));
}
