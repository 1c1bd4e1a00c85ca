import { listDeletedRecords } from '#engine/storage/workspace/deleted-records.ts';
import { listLocalProofItems } from '#engine/storage/workspace/local-proof-items.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { parseCsv } from '#shared/csv.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { areMonthFirst } from '#shared/written-day.ts';
import { type AnonymousJob, anonymousJob } from './anonymous-job.ts';
import { findStored } from './find-stored.ts';
import { harmlessWords } from './harmless-words.ts';
import { digestsOfStored, INSTEAD_OF, jobDigests } from './job-digest.ts';
import { columnsOf, formatOf, headingsOf, type JobHistoryFormat } from './job-history-columns.ts';
import { isImported, jobsOfAgentsByDigest } from './proven-jobs.ts';

export type JobHistoryInput = DaemonInput<'proof.importCsv'> & {
  /** Where the site is. Jobs after it aren't done yet. */
  today: string;
};

export interface JobHistory {
  detectedFormat: JobHistoryFormat;
  rowsParsed: number;
  /** The jobs that the site has no proof of yet, some with the id under which an agent had recorded them. */
  jobs: (AnonymousJob & { id: string | undefined })[];
  /** Stored visits of a practice that tell more than their kind, as they may be kept. */
  cleaned: (AnonymousJob & { id: string })[];
  piiFieldsStripped: number;
  /** How many rows were left out, by the reason. */
  leftOut: Map<string, number>;
}

/** The finished jobs of an export, without anything that tells whose a job was. */
export function readJobHistory(
  { workspace }: { workspace: WorkspaceStore },
  { siteUid, csvText, format = 'auto', today }: JobHistoryInput,
): JobHistory {
  const lines = parseCsv(csvText);
  // Reports begin with a title. A day, a place and the work take three columns.
  const head = lines.findIndex((line) => line.filter(Boolean).length > 2);
  const [first = [], ...rows] = lines.slice(Math.max(head, 0));
  const headings = headingsOf(first);
  const columns = columnsOf(headings, rows);
  const dates = rows.flatMap((row) => columns.date.map((column) => row[column] ?? ''));
  const reading = { columns, isMonthFirst: areMonthFirst(dates), isHarmless: harmlessWords() };
  const { known, alike, ofAgents, imported } = storedJobs(workspace, siteUid);
  const leftOut = new Map<string, number>();
  const leaveOut = (reason: string, times = 1) => leftOut.set(reason, (leftOut.get(reason) ?? 0) + times);
  let piiFieldsStripped = 0;
  const done: { job: AnonymousJob; digests: string[] }[] = [];
  for (const row of rows) {
    const { job, removed, earlier } = anonymousJob(reading, row);
    piiFieldsStripped += removed;
    if (typeof job === 'string') leaveOut(job);
    else if (job.jobDate > today) leaveOut('not finished');
    else {
      const digests = [job, ...earlier].flatMap(({ jobDate, summary }) =>
        jobDigests(job.locality, jobDate, summary),
      );
      done.push({ job, digests });
    }
  }
  const stored = findStored(done, alike, (digest) => known.get(digest) ?? 0);
  if (stored.size > 0) leaveOut('already imported', stored.size);
  const cleaned = [...stored].flatMap(([{ job, digests }, digest]) => {
    const [own, ...earlier] = digests;
    if (columns.visit.length === 0 || digest === own) return [];
    const ids = [digest, ...earlier].map((each) => imported.get(each) ?? []).find(({ length }) => length > 0);
    return ids ? { ...job, id: ids.shift()! } : [];
  });
  const left = done.filter((each) => !stored.has(each));
  const recorded = findStored(left, alike, (digest) => ofAgents.get(digest)?.length ?? 0);
  return {
    detectedFormat: format === 'auto' ? formatOf(headings) : format,
    rowsParsed: rows.length,
    jobs: left.map((each) => ({ ...each.job, id: ofAgents.get(recorded.get(each) ?? '')?.shift() })),
    cleaned,
    piiFieldsStripped,
    leftOut,
  };
}

/**
 * How many jobs are known under each digest, by what else they are recognised, which only agents have recorded, and which an
 * import brought.
 */
function storedJobs(workspace: WorkspaceStore, siteUid: string) {
  const known = new Map<string, number>();
  const alike = new Map<string, Set<string>>();
  const know = ([own = '', ...others]: string[], times = 1) => {
    known.set(own, (known.get(own) ?? 0) + times);
    for (const other of others) alike.getOrInsertComputed(other, () => new Set()).add(own);
  };
  // An export says of a job that an agent recorded that it was really done.
  const ofAgents = jobsOfAgentsByDigest(workspace, siteUid);
  const idsOfAgents = new Set([...ofAgents.values()].flat());
  const imported = new Map<string, string[]>();
  for (const job of listLocalProofItems(workspace, siteUid)) {
    const digests = digestsOfStored(job.locality, job.job_date, job.summary);
    const isOfAgent = idsOfAgents.has(job.id);
    know(digests, isOfAgent ? 0 : 1);
    if (isImported(job) && !isOfAgent) imported.getOrInsertComputed(digests[0]!, () => []).push(job.id);
  }
  // The export goes on naming what the owner doesn't want here.
  for (const record of listDeletedRecords(workspace, siteUid)) {
    know(record.replace(INSTEAD_OF, '').split(' '), record.startsWith(INSTEAD_OF) ? -1 : 1);
  }
  return { known, alike, ofAgents, imported };
}
