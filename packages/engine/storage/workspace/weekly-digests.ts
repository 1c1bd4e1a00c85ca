import { parseJson } from '#shared/parse-json.ts';
import { type WeeklyDigestState, weeklyDigestStateSchema } from '../../reports/weekly-digest-state.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** Before a site's id: the key in `workspace_meta` under which its weekly reports are kept, for as long as the site is. */
const WEEKLY_DIGEST_PREFIX = 'site.weekly_digest.';

/** The state of a site whose weekly reports were never turned on. */
export const NO_DIGESTS: WeeklyDigestState = { firstMonday: null, last: null, retry: null };

/** Null when what was saved is damaged. */
export function getWeeklyDigestState(workspace: WorkspaceStore, siteUid: string): WeeklyDigestState | null {
  const stored = workspace.getMeta(WEEKLY_DIGEST_PREFIX + siteUid);
  if (stored === null) return NO_DIGESTS;
  return weeklyDigestStateSchema.safeParse(parseJson(stored)).data ?? null;
}

export function saveWeeklyDigestState(
  workspace: WorkspaceStore,
  siteUid: string,
  state: WeeklyDigestState,
): void {
  workspace.setMeta(WEEKLY_DIGEST_PREFIX + siteUid, JSON.stringify(state));
}
