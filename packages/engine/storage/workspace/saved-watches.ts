import { AppError } from '#shared/errors/app-error.ts';
import { type SavedWatches, savedWatchesSchema } from '#shared/history/site-watches.ts';
import { parseJson } from '#shared/parse-json.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** Before a site's id: the key in `workspace_meta` under which its watches are kept, for as long as the site is. */
export const SAVED_WATCHES_PREFIX = 'site.watches.';

export function getSavedWatches(workspace: WorkspaceStore, siteUid: string): SavedWatches {
  const stored = workspace.getMeta(SAVED_WATCHES_PREFIX + siteUid);
  if (stored === null) return { items: [], pinnedPath: null };
  const read = savedWatchesSchema.safeParse(parseJson(stored));
  if (read.success) return read.data;
  throw new AppError('storage_unavailable', 'The saved watches of this site are damaged.', { siteUid });
}

export function saveWatches(workspace: WorkspaceStore, siteUid: string, watches: SavedWatches): void {
  workspace.setMeta(SAVED_WATCHES_PREFIX + siteUid, JSON.stringify(watches));
}
