import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import {
  listCrawlFindings,
  resolveCrawlFinding,
  upsertCrawlFinding,
} from '#engine/storage/workspace/crawl-findings.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { AppError } from '#shared/errors/app-error.ts';

const KIND = 'site_settings';

/** The setting that says what a source is asked about, by its column. */
export type SourceSetting = 'gsc_property' | 'ga4_property_id' | 'url';
/** The last has no column of its own: where the site's enquiries are fetched, and with which token. */
type FaultySetting = SourceSetting | 'enquiries';

/** A setting that keeps a source from being read stands in the Inbox until it is put right. */
export function saveFault(
  workspace: WorkspaceStore,
  { site_uid: siteUid, url: pageUrl }: SiteRow,
  setting: FaultySetting,
  fault: AppError | null,
): void {
  const findings = listCrawlFindings(workspace, siteUid, { findingKind: KIND });
  const known = findings.filter(({ evidence_json }) => safeJsonObject(evidence_json).setting === setting);
  if (!fault) {
    for (const { id } of known) resolveCrawlFinding(workspace, id);
    return;
  }
  upsertCrawlFinding(workspace, {
    id: known[0]?.id,
    siteUid,
    findingKind: KIND,
    pageUrl,
    severity: 'high',
    title: fault.message,
    detail: fault.next ?? '',
    evidence: { setting },
  });
}

/** What was wrong with a setting says nothing of what it was changed to. */
export function deleteFaults(workspace: WorkspaceStore, before: SiteRow, site: SiteRow): void {
  for (const { id, evidence_json } of listCrawlFindings(workspace, site.site_uid, { findingKind: KIND })) {
    const setting = safeJsonObject(evidence_json).setting as SourceSetting;
    if (site[setting] !== before[setting]) resolveCrawlFinding(workspace, id);
  }
}
