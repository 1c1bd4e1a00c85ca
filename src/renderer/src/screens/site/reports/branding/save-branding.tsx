/*
 * Takes a draft to the service in four steps: a check with the draft as preview, a confirmation,
 * the save, and a look at the answer. Each await is followed by isOpen, since the form can go away
 * meanwhile. Errors are thrown to the form's act.
 */
import { invoke } from '../../../../bridge/invoke.ts';
import type { Confirm } from '../../../../components/pieces/use-confirm.tsx';
import { type BrandingRecord, type Identity, type Source, siteCount } from './identity.ts';
import { InheritingSites } from './inherited-brand.tsx';

interface BrandingChange {
  /** Null for the agency's own. */
  siteUid: string | null;
  domain: string;
  source: Source;
  branding: Identity | null;
  /** The revision of what was saved when the editing began. */
  revision: string;
}

interface Editor {
  confirm: Confirm;
  isOpen: () => boolean;
  onReload: () => void;
}

/**
 * Every save is checked by the service first, then confirmed, and refused when somebody else saved meanwhile. Answers what
 * to tell of it, or null when nothing was saved or nobody is there any more.
 */
export async function saveBranding(
  { siteUid, domain, source, branding, revision }: BrandingChange,
  { confirm, isOpen, onReload }: Editor,
): Promise<string | null> {
  const isDefault = siteUid === null;
  // The agency's record has the mode 'agency' whether its branding is on or off, so source is
  // compared for sites only: 'custom' must come back as 'custom'.
  const isAsExpected = (record: BrandingRecord) =>
    !record.needsRepair && record.siteUid === siteUid && record.mode === (isDefault ? 'agency' : source);
  const check = await invoke('reports.getBranding', { siteUid, preview: branding });
  if (!isOpen()) return null;
  // After a reload the form sees the newer revision and reports a conflict. Its draft keeps the
  // old one, so it can't be submitted again.
  if (!isAsExpected(check) || check.revision !== revision) {
    onReload();
    throw new Error('Branding changed during this edit. Reopen the editor to review the latest settings.');
  }
  const isConfirmed = await confirm({
    tone: 'caution',
    title: isDefault ? 'Change the agency default?' : `Update branding for ${domain}?`,
    confirmLabel: isDefault ? 'Save agency default' : 'Save site branding',
    body: <Consequences check={check} source={source} />,
  });
  if (!isConfirmed || !isOpen()) return null;
  // Carries the revision the user has just confirmed against, so a save made while the dialog was
  // open can be noticed.
  const saved = await invoke('reports.saveBranding', {
    siteUid,
    branding,
    expectedRevision: check.revision,
  });
  // The save is done by now; null only drops the notice.
  if (!isOpen()) return null;
  // Comes after the write, so throwing undoes nothing and just sends the user to look.
  if (!isAsExpected(saved)) {
    throw new Error('Could not confirm the saved branding. Reopen the editor to check it.');
  }
  if (isDefault) return `Agency default saved for ${siteCount(saved.affectedSites)} and new pitches.`;
  return source === 'inherit' ? 'This site now follows the agency default.' : 'Site branding saved.';
}

/**
 * Takes name and sites from the check and not from the draft, so the dialog states what the
 * service made of it.
 */
function Consequences({ check, source }: { check: BrandingRecord; source: Source }) {
  const { siteUid, branding, affectedSites } = check;
  return (
    <>
      <strong>{branding.enabled ? branding.agencyName : 'No branding'}</strong>
      {siteUid === null ? (
        <>
          <p>
            Future reports for {siteCount(affectedSites)} and new prospect pitches will use this default.
            Custom and unbranded sites keep their settings.
          </p>
          <InheritingSites sites={affectedSites} />
        </>
      ) : (
        <p>
          {source === 'inherit'
            ? 'This replaces the site override and follows future agency changes.'
            : 'Only this site’s future reports and pitches will change.'}
        </p>
      )}
      <p>Existing files and published links stay as they are.</p>
    </>
  );
}
