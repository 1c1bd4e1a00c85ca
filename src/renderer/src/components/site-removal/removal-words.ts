/*
 * Turns plans and ended jobs into the sentences shown while a site is exported or removed. Job
 * results are read by key, and a figure that is absent shows as a dash instead of a made-up 0.
 */
import type { SitePurgePlan } from '#bridge/calls/sites-calls.ts';
import type { AppJob } from '#bridge/records/app-job.ts';
import { sumOf } from '#shared/sum.ts';
import { jobNumber, jobString } from '../../jobs/job-result.ts';
import { nullText } from '../format/figures.ts';

type EndedJob = Pick<AppJob, 'result'>;

/** "acme-export-2026-12-08.zip" */
export function exportFileName(slug: string, now = new Date()): string {
  // toISOString gives UTC, so its first ten characters are the UTC day, which can differ from the
  // user's own date near midnight.
  return `${slug}-export-${now.toISOString().slice(0, 10)}.zip`;
}

/** "1204 records across 37 tables" */
export function recordsIn({ rows }: Pick<SitePurgePlan, 'rows'>): string {
  const total = sumOf(rows, (table) => table.rows);
  return `${total} records across ${rows.length} tables`;
}

/** Why a removal has to wait. */
export function blockedBy(jobs: SitePurgePlan['blockingJobs']): string {
  // The Set keeps the first of equal kinds, so crawl, crawl, snapshot reads "crawl, snapshot"
  // while the count stays 3.
  const kinds = [...new Set(jobs.map(({ kind }) => kind))].join(', ');
  const [count, it] = jobs.length === 1 ? ['1 job is', 'it'] : [`${jobs.length} jobs are`, 'them'];
  return `${count} queued or running that could write to this site (${kinds}). Wait for ${it} to finish or cancel ${it} in Background jobs, then check again.`;
}

export function exportedWords(job: EndedJob): string {
  const figure = (key: string) => nullText(jobNumber(job, key));
  return `Saved and checked: ${nullText(jobString(job, 'outputPath'))} (${figure('files')} files, ${figure('rows')} table rows). README.txt inside explains each file.`;
}

/** What became of a removed site, and what the removal had to leave. */
export function removedWords({ name, cannotReach }: SitePurgePlan, job: EndedJob): string {
  // An absent count becomes 0 here just to drop the sentence below; it is never printed as a 0.
  const anonymised = jobNumber(job, 'spendRowsAnonymised') ?? 0;
  const told = job.result?.cannotReach;
  // What the job reports wins over the plan, even as an empty list, which means nothing was left.
  // The plan's list stands in when the result holds no array.
  const left = Array.isArray(told) ? told.filter((text) => typeof text === 'string') : cannotReach;
  return [
    `${name} was removed: ${nullText(jobNumber(job, 'rowsRemoved'))} records deleted.`,
    anonymised > 0 && `${anonymised} paid-spend records kept their amounts and no longer name the site.`,
    left.length > 0 && `Not reached: ${left.join(' ')}`,
  ]
    .filter(Boolean)
    .join(' ');
}
