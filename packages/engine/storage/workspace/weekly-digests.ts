import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';
import { type WeeklyDigestState, weeklyDigestStateSchema } from '../../service/weekly-digest-state.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** Before a site's id: the key in `workspace_meta` under which its weekly reports are kept, for as long as the site is. */
const WEEKLY_DIGEST_PREFIX = 'site.weekly_digest.';

export function getWeeklyDigestState(workspace: WorkspaceStore, siteUid: string): WeeklyDigestState {
  const stored = workspace.getMeta(WEEKLY_DIGEST_PREFIX + siteUid);
  if (stored === null) return { firstMonday: null, last: null, retry: null };
  const read = weeklyDigestStateSchema.safeParse(parseJson(stored));
  if (read.success) return read.data;
  throw new AppError('storage_unavailable', 'The saved schedule of weekly reports is damaged.', { siteUid });
}

export function saveWeeklyDigestState(
  workspace: WorkspaceStore,
  siteUid: string,
  state: WeeklyDigestState,
): void {
  workspace.setMeta(WEEKLY_DIGEST_PREFIX + siteUid, JSON.stringify(state));
}
