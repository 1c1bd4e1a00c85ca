import {
  type LocalProofItemInput,
  listLocalProofItems,
  upsertLocalProofItem,
} from '#engine/storage/workspace/local-proof-items.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { dayIn } from '#shared/calendar-day.ts';
import { parseCsv } from '#shared/csv.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { ProofImportResult } from '#shared/daemon-registry/outputs/facts.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { plural } from '#shared/plain-number.ts';
import type { ServiceContext } from '../service-context.ts';
import { workspaceTimeZone } from '../settings/workspace-time-zone.ts';
import { requireSite } from '../sites/require-site.ts';
import { anonymousJob } from './anonymous-job.ts';
import { describeJobs, formatOf, headingsOf, PROOF_SOURCES } from './job-history-columns.ts';

/** Adds the finished jobs of an export as proof. Nothing that tells whose a job was is kept. */
export function importJobHistory(
  { stores: { workspace } }: ServiceContext,
  { siteUid, csvText, format = 'auto' }: DaemonInput<'proof.importCsv'>,
): ProofImportResult {
  const site = requireSite(workspace, { siteUid });
  const [first = [], ...rows] = parseCsv(csvText);
  const headings = headingsOf(first);
  if (!describeJobs(headings)) {
    throw new AppError(
      'invalid_input',
      'The first line must name the columns, among them a suburb or address, a date and a description.',
      { field: 'csvText' },
    );
  }
  const detectedFormat = format === 'auto' ? formatOf(headings) : format;
  const today = dayIn(site.time_zone ?? workspaceTimeZone(), new Date());
  const jobs: LocalProofItemInput[] = [];
  const leftOut = new Map<string, number>();
  const leaveOut = (reason: string) => leftOut.set(reason, (leftOut.get(reason) ?? 0) + 1);
  let piiFieldsStripped = 0;

  const known = new Map<string, number>();
  for (const item of listLocalProofItems(workspace, siteUid)) {
    const name = nameOf(item.locality, item.job_date, item.summary);
    known.set(name, (known.get(name) ?? 0) + 1);
  }
  for (const row of rows) {
    const { job, removed } = anonymousJob(headings, row);
    piiFieldsStripped += removed;
    if (typeof job === 'string') leaveOut(job);
    else if (job.jobDate > today) leaveOut('not finished');
    else {
      // Two customers can have had the same done on one day, so each earlier item stands for one row only.
      const name = nameOf(job.locality, job.jobDate, job.summary);
      const times = known.get(name) ?? 0;
      known.set(name, times - 1);
      if (times > 0) leaveOut('already imported');
      else jobs.push({ ...job, siteUid, source: PROOF_SOURCES[detectedFormat] });
    }
  }
  joinWrites(workspace.db, () => {
    for (const job of jobs) upsertLocalProofItem(workspace, job);
  });
  return {
    siteUid,
    detectedFormat,
    rowsParsed: rows.length,
    itemsImported: jobs.length,
    piiFieldsStripped,
    warnings: [...leftOut].map(([reason, count]) => {
      return `${plural(count, 'job was', 'jobs were')} left out: ${reason}.`;
    }),
  };
}

function nameOf(...parts: string[]): string {
  return JSON.stringify(parts);
}
