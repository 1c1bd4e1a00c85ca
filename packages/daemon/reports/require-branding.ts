import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { validateWhiteLabelConfig, type WhiteLabel } from '#shared/reports/white-label.ts';
import { reportBranding } from './report-branding.ts';

/** The identity for a site's report, null where it bears none. Nothing goes out while nobody knows whose it should be. */
export function requireBranding(
  workspace: WorkspaceStore,
  siteUid: string,
): { brand: WhiteLabel | null; revision: string } {
  const { branding, needsRepair, revision } = reportBranding(workspace, siteUid);
  if (!needsRepair) return { brand: validateWhiteLabelConfig(branding), revision };
  throw new AppError(
    'conflict',
    'The saved report branding is damaged, so no report was exported.',
    { reason: 'branding_needs_repair', siteUid },
    "Open the branding in the site's reports and save it again.",
  );
}
