/*
 * Builds the plain text that lists what a monthly export came to: a heading with the time of
 * making, a line with the file name for each written report, and a line with the reason for each
 * skipped site. Written reports bring their site row along, while skipped ones are looked up again
 * here.
 */
import { basename } from 'node:path';
import { getSite, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { monthInWords } from '#shared/month-in-words.ts';
import { plainDateTime } from '#shared/plain-date.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { workspaceTimeZone } from '../../settings/workspace-time-zone.ts';
import type { SkippedSite } from './read-month-reports.ts';
import type { WrittenReport } from './written-reports.ts';

/** The text file beside a month's reports. Each site's address is in it, by which a removal of the site finds it. */
export function monthSummary(
  workspace: WorkspaceStore,
  month: string,
  written: readonly WrittenReport[],
  skipped: readonly SkippedSite[],
): string {
  const madeAt = plainDateTime(isoUtcNow(), { timeZone: workspaceTimeZone() });
  return [
    `Client reports for ${monthInWords(month)}`,
    `Written ${madeAt}`,
    '',
    `Exported: ${written.length}`,
    ...written.map(({ site, htmlPath }) => `- ${nameOf(site)}: ${basename(htmlPath)}`),
    '',
    `Skipped: ${skipped.length}`,
    ...skipped.map(
      ({ siteUid, slug, detail }) => `- ${nameOf(getSite(workspace, siteUid!)) ?? slug}: ${detail}`,
    ),
    '',
  ].join('\n');
}

/**
 * Null passes through for a site that isn't found, so that the skipped list can fall back on the
 * slug.
 */
function nameOf(site: SiteRow | null): string | null {
  return site && `${site.name} (${site.domain})`;
}
