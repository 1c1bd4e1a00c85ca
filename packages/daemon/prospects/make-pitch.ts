import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { get } from '#engine/storage/query.ts';
import { saveWholeFile } from '#engine/storage/save-whole-file.ts';
import { type ReportExportRow, recordReportExport } from '#engine/storage/workspace/report-exports.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { ProspectAuditSummary } from '#shared/daemon-registry/outputs/prospects.ts';
import { pitchDocument } from '#shared/reports/pitch/pitch-document.ts';
import { type PitchFacts, top3Of } from '#shared/reports/pitch/pitch-facts.ts';
import { pitchFindings } from '#shared/reports/pitch/pitch-findings.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { paperFonts } from '../reports/paper-fonts.ts';
import { reportBranding } from '../reports/report-branding.ts';
import type { ServiceContext } from '../service-context.ts';
import type { FreeLook } from './free-look.ts';
import { pitchFacts } from './pitch-facts.ts';

const KIND = 'prospect_pitch';

export interface Pitch {
  path: string;
  summary: ProspectAuditSummary;
}

/**
 * Writes the page that a prospect is sent, from its last free look and from whatever paid checks have brought since. It
 * stands under the agency's own name. Earlier ones stay as they may have been sent.
 */
export function makePitch({ stores }: ServiceContext, site: SiteRow, look: FreeLook): Pitch {
  const { workspace, layout } = stores;
  const facts = pitchFacts(workspace, site, look);
  const { branding } = reportBranding(workspace, null);
  const document = pitchDocument(facts, branding, paperFonts());
  const id = `rep_${uuidv7()}`;
  const path = join(layout.reportsDir, `pitch-${site.slug}-${facts.lookedOn}-${id.slice(-8)}.html`);
  saveWholeFile(path, document);
  recordReportExport(workspace, {
    id,
    siteUid: site.site_uid,
    format: 'html',
    title: `${facts.name}, website check`,
    filePath: path,
    metadata: { kind: KIND, lookId: look.runId, sha256: createHash('sha256').update(document).digest('hex') },
  });
  return { path, summary: summaryOf(site, look, facts) };
}

/** The newest pitch of a site, or of one look at it. */
export function latestPitch(
  { db }: WorkspaceStore,
  siteUid: string,
  lookId: number | null = null,
): ReportExportRow | null {
  return get(
    db,
    `SELECT * FROM report_exports
     WHERE site_uid = :siteUid AND metadata_json ->> '$.kind' = '${KIND}'
       AND (:lookId IS NULL OR metadata_json ->> '$.lookId' = :lookId)
     ORDER BY created_at DESC, id DESC LIMIT 1`,
    { siteUid, lookId },
  );
}

function summaryOf(site: SiteRow, look: FreeLook, facts: PitchFacts): ProspectAuditSummary {
  const { map, answers } = facts;
  return {
    url: site.url,
    domain: site.domain,
    businessName: facts.name,
    trade: facts.trade ?? '',
    locality: facts.locality ?? '',
    httpStatus: look.httpStatus,
    title: look.title,
    h1: look.h1,
    psiMobileLcpMs: look.lcpMs,
    psiMobileLcpSource: look.lcpSource,
    psiMobileCls: look.cls,
    psiMobileInpMs: look.inpMs,
    mapsTop3Count: map && top3Of(map),
    mapsTotalPins: map?.places.length ?? null,
    aioCheckedCount: answers.checked,
    aioPresentCount: answers.present,
    aioCitedCount: answers.cited,
    issues: pitchFindings(facts).map(({ issue }) => issue),
    generatedAt: look.at,
  };
}
