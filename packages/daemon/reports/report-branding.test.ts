/*
 * Runs reportBranding and saveReportBranding against a real workspace store, with one agency and
 * its sites. The first test follows a single store through previews, saves and removals, so each
 * step builds on what the one before it stored. The second puts broken identities straight into
 * the store, past the checks made on saving.
 */
import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { reportBranding, saveReportBranding } from './report-branding.ts';

const AGENCY = { enabled: true, agencyName: 'Pennyfern' };
const OTHER = { enabled: true, agencyName: 'Saltbush' };
const OFF = { enabled: false, agencyName: '' };

test("sites follow the agency's branding until they have a choice of their own", () => {
  const workspace = workspaceStore();
  const [follower, own] = [siteIn(workspace), siteIn(workspace)];
  // Asked for the agency, affectedSites lists the sites that have no stored choice of their own.
  const followers = () => reportBranding(workspace, null).affectedSites.map(({ siteUid }) => siteUid);
  const before = reportBranding(workspace, follower);
  expect(before).toMatchObject({ mode: 'inherit', branding: { enabled: false }, isSiteOverride: false });

  // Trying one tells what it would give, and saves nothing.
  const tried = reportBranding(workspace, null, AGENCY);
  expect(tried).toMatchObject({ mode: 'agency', branding: { ...AGENCY, accentColor: '#0f172a' } });
  // The revision is a hash of what is stored, so the preview got the same one and it can serve for
  // the save below.
  expect(reportBranding(workspace, null)).toMatchObject({ revision: tried.revision, branding: OFF });

  saveReportBranding(workspace, null, AGENCY, tried.revision);
  const after = reportBranding(workspace, follower);
  expect(after).toMatchObject({ mode: 'inherit', branding: AGENCY });
  // A follower's revision also covers the agency's stored text, so a page opened before the
  // agency's change can no longer save.
  expect(after.revision).not.toBe(before.revision);
  expect(() => saveReportBranding(workspace, follower, OTHER, before.revision)).toThrow(/changed since/);
  expect(reportBranding(workspace, follower)).toEqual(after);

  const custom = saveReportBranding(workspace, own, OTHER, undefined);
  expect(custom).toMatchObject({ mode: 'custom', branding: OTHER, isSiteOverride: true });
  expect(followers()).toEqual([follower]);
  saveReportBranding(workspace, null, null, undefined);
  expect(reportBranding(workspace, own)).toEqual(custom);
  // A stored choice that is turned off still counts as the site's own: it gives none, not inherit.
  expect(saveReportBranding(workspace, own, OFF, custom.revision)).toMatchObject({ mode: 'none' });
  expect(saveReportBranding(workspace, own, null, undefined)).toMatchObject({ mode: 'inherit' });
  expect(followers()).toHaveLength(2);
});

test('an unsafe identity is never saved, and a damaged one is told to need repair and never answered', () => {
  const workspace = workspaceStore();
  const siteUid = siteIn(workspace);
  const logoDataUri = `data:image/svg+xml;base64,${btoa('<svg onload="x"/>')}`;
  const unsafe = { ...AGENCY, logoDataUri };
  expect(() => saveReportBranding(workspace, null, unsafe, undefined)).toThrow(/disallowed scripts/);
  expect(reportBranding(workspace, null, unsafe)).toMatchObject({ needsRepair: true, branding: OFF });
  // These 390,003 bytes become 520,004 characters of base64, over the 512,000 allowed, which hold
  // 384,000 bytes or 375 KB.
  const large = `data:image/jpeg;base64,${btoa(`\xff\xd8\xff${'a'.repeat(390_000)}`)}`;
  expect(() => saveReportBranding(workspace, null, { ...AGENCY, logoDataUri: large }, undefined)).toThrow(
    'Choose an image under 375 KB.',
  );

  workspace.setMeta('reports.branding', JSON.stringify(unsafe));
  const damaged = reportBranding(workspace, siteUid);
  expect(damaged).toMatchObject({ needsRepair: true, mode: 'inherit', branding: OFF });
  // Both damaged texts are answered as no branding, yet the revision is made from the raw text and
  // so differs.
  workspace.setMeta('reports.branding', '{');
  expect(reportBranding(workspace, siteUid).revision).not.toBe(damaged.revision);
  expect(saveReportBranding(workspace, siteUid, OFF, undefined)).not.toHaveProperty('needsRepair');
});
