import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { validateWhiteLabelConfig, type WhiteLabel } from '#shared/reports/white-label.ts';
import { reportBranding } from './report-branding.ts';

/**
 * The identity for a report that is handed on, or null where reports bear none. It is that of a site, or the agency's.
 * Nothing goes out while nobody knows whose it should be.
 */
export function soundBranding(
  workspace: WorkspaceStore,
  siteUid: string | null,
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
