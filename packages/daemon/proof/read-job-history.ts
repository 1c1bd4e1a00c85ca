import { listDeletedRecords } from '#engine/storage/workspace/deleted-records.ts';
import { listLocalProofItems } from '#engine/storage/workspace/local-proof-items.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { parseCsv } from '#shared/csv.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { areMonthFirst } from '#shared/written-day.ts';
import { type AnonymousJob, anonymousJob } from './anonymous-job.ts';
import { harmlessWords } from './harmless-words.ts';
import { jobDigest } from './job-digest.ts';
import { columnsOf, formatOf, headingsOf, type JobHistoryFormat } from './job-history-columns.ts';
import { jobsOfAgents } from './proven-jobs.ts';

export type JobHistoryInput = DaemonInput<'proof.importCsv'> & {
  /** Where the site is. Jobs after it aren't done yet. */
  today: string;
};

export interface JobHistory {
  detectedFormat: JobHistoryFormat;
  rowsParsed: number;
  /** The jobs that the site has no proof of yet. */
  jobs: AnonymousJob[];
  piiFieldsStripped: number;
  /** How many rows were left out, by the reason. */
  leftOut: Map<string, number>;
}

/** The finished jobs of an export, without anything that tells whose a job was. */
export function readJobHistory(
  { workspace }: { workspace: WorkspaceStore },
  { siteUid, csvText, format = 'auto', today }: JobHistoryInput,
): JobHistory {
  const [first = [], ...rows] = parseCsv(csvText);
  const headings = headingsOf(first);
  const columns = columnsOf(headings, rows);
  const dates = rows.flatMap((row) => columns.date.map((column) => row[column] ?? ''));
  const reading = { columns, isMonthFirst: areMonthFirst(dates), isHarmless: harmlessWords() };
  const history: JobHistory = {
    detectedFormat: format === 'auto' ? formatOf(headings) : format,
    rowsParsed: rows.length,
    jobs: [],
    piiFieldsStripped: 0,
    leftOut: new Map(),
  };
  const leaveOut = (reason: string) => {
    history.leftOut.set(reason, (history.leftOut.get(reason) ?? 0) + 1);
  };

  const known = new Map<string, number>();
  const know = (digest: string) => known.set(digest, (known.get(digest) ?? 0) + 1);
  const ofAgents = jobsOfAgents(workspace, siteUid);
  for (const { id, locality, job_date, summary } of listLocalProofItems(workspace, siteUid)) {
    // An export says of a job that an agent recorded that it was really done.
    if (!ofAgents.has(id)) know(jobDigest(locality, job_date, summary));
  }
  // The export goes on naming what the owner doesn't want here.
  listDeletedRecords(workspace, siteUid).forEach(know);
  for (const row of rows) {
    const { job, removed, earlierSummaries } = anonymousJob(reading, row);
    history.piiFieldsStripped += removed;
    if (typeof job === 'string') leaveOut(job);
    else if (job.jobDate > today) leaveOut('not finished');
    else {
      // Two customers can have had the same done on one day, so each earlier item stands for one row only.
      const summaries = new Set([job.summary, ...earlierSummaries]);
      const digests = [...summaries].map((summary) => jobDigest(job.locality, job.jobDate, summary));
      const found = digests.filter((digest) => (known.get(digest) ?? 0) > 0);
      for (const digest of found) known.set(digest, known.get(digest)! - 1);
      if (found.length > 0) leaveOut('already imported');
      else history.jobs.push(job);
    }
  }
  return history;
}
