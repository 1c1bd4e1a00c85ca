import type { WhiteLabelConfig } from '#shared/daemon-registry/inputs/branding.ts';
import type { WorkspaceStore } from './workspace-store.ts';

const AGENCY_KEY = 'reports.branding';
/** Before a site's id: the key in `workspace_meta` under which its own choice is kept, for as long as the site is. */
const SITE_PREFIX = 'site.branding.';
const NONE = 'null';

/** As it is stored, since a damaged one must still be told from another. Null where nothing was chosen. */
export function getStoredBranding(workspace: WorkspaceStore, siteUid: string | null): string | null {
  const stored = workspace.getMeta(keyOf(siteUid));
  return stored === NONE ? null : stored;
}

export function saveStoredBranding(
  workspace: WorkspaceStore,
  siteUid: string | null,
  branding: WhiteLabelConfig | null,
): void {
  workspace.setMeta(keyOf(siteUid), JSON.stringify(branding));
}

function keyOf(siteUid: string | null): string {
  return siteUid === null ? AGENCY_KEY : SITE_PREFIX + siteUid;
}
