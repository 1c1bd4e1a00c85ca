import { createHash } from 'node:crypto';
import { getStoredBranding, saveStoredBranding } from '#engine/storage/workspace/report-branding.ts';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { type WhiteLabelConfig, whiteLabelConfigSchema } from '#shared/daemon-registry/inputs/branding.ts';
import type { BrandingPayload } from '#shared/daemon-registry/outputs/branding.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';
import { validateWhiteLabelConfig } from '#shared/reports/white-label.ts';
import { requireSite } from '../sites/require-site.ts';

/** A weekly report has a megabyte for everything. */
const MAX_LOGO_CHARS = 512_000;
const NO_BRANDING: WhiteLabelConfig = {
  enabled: false,
  agencyName: '',
  logoDataUri: null,
  accentColor: null,
  footerText: null,
  hideProductCredit: false,
};

/**
 * The branding of the agency, or of one site. Given another one, it tells what that would give there once it is saved;
 * the revision stays that of what is stored.
 */
export function reportBranding(
  workspace: WorkspaceStore,
  siteUid: string | null,
  preview?: WhiteLabelConfig | null,
): BrandingPayload {
  const site = siteUid === null ? null : requireSite(workspace, { siteUid });
  const own =
    preview === undefined
      ? getStoredBranding(workspace, siteUid)
      : preview && JSON.stringify(storable(preview));
  const inForce = own ?? (site && getStoredBranding(workspace, null));
  const { branding, isValid } = inForce === null ? { branding: NO_BRANDING, isValid: true } : read(inForce);
  return {
    siteUid,
    ...(!isValid && { needsRepair: true }),
    mode: !site ? 'agency' : own === null ? 'inherit' : branding.enabled || !isValid ? 'custom' : 'none',
    revision: revisionOf(workspace, siteUid),
    affectedSites: (site ? [site] : followers(workspace)).map(({ site_uid, name, domain }) => ({
      siteUid: site_uid,
      name,
      domain,
    })),
    branding,
    isSiteOverride: site !== null && own !== null,
  };
}

/** Saves the branding of the agency or of one site. Null has a site follow the agency. */
export function saveReportBranding(
  workspace: WorkspaceStore,
  siteUid: string | null,
  branding: WhiteLabelConfig | null,
  expectedRevision: string | undefined,
): BrandingPayload {
  if (siteUid !== null) requireSite(workspace, { siteUid });
  const checked = branding && checkedBranding(branding);
  if ((checked?.logoDataUri?.length ?? 0) > MAX_LOGO_CHARS) {
    throw new AppError('invalid_input', 'Choose an image under 375 KB.', { field: 'branding.logoDataUri' });
  }
  joinWrites(workspace.db, () => {
    if (expectedRevision !== undefined && expectedRevision !== revisionOf(workspace, siteUid)) {
      throw new AppError(
        'conflict',
        'The branding was changed since you opened it.',
        { reason: 'stale_revision' },
        'Nothing was saved. Look at the latest settings first.',
      );
    }
    saveStoredBranding(workspace, siteUid, checked);
  });
  return reportBranding(workspace, siteUid);
}

function checkedBranding(branding: WhiteLabelConfig): WhiteLabelConfig {
  try {
    return validateWhiteLabelConfig(branding) ?? storable(branding);
  } catch (error) {
    throw new AppError('invalid_input', (error as Error).message, { field: 'branding' });
  }
}

/** What is turned off may be unfinished: only what would pass the rules is kept for the day it is turned on. */
function storable(branding: WhiteLabelConfig): WhiteLabelConfig {
  if (branding.enabled) return branding;
  try {
    return { ...NO_BRANDING, ...validateWhiteLabelConfig({ ...branding, enabled: true }), enabled: false };
  } catch {
    return NO_BRANDING;
  }
}

/** A stored identity that fails the rules is told as none, so that nobody puts it into a report. */
function read(stored: string): { branding: WhiteLabelConfig; isValid: boolean } {
  const { success, data } = whiteLabelConfigSchema.safeParse(parseJson(stored));
  if (!success) return { branding: NO_BRANDING, isValid: false };
  try {
    return { branding: validateWhiteLabelConfig(data) ?? data, isValid: true };
  } catch {
    return { branding: NO_BRANDING, isValid: false };
  }
}

/** Names what is in force there: for a site without a choice of its own, that is the agency's. */
function revisionOf(workspace: WorkspaceStore, siteUid: string | null): string {
  const own = getStoredBranding(workspace, siteUid);
  const inherited = own === null && siteUid !== null ? getStoredBranding(workspace, null) : null;
  return createHash('sha256')
    .update(JSON.stringify([siteUid, own, inherited]))
    .digest('hex');
}

function followers(workspace: WorkspaceStore): SiteRow[] {
  return listSites(workspace).filter(({ site_uid }) => getStoredBranding(workspace, site_uid) === null);
}
