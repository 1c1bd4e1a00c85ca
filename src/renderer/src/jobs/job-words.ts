import type { AppJob } from '#bridge/records/app-job.ts';
import { ownEntry } from '#shared/own-entry.ts';
import type { Politeness } from '../announce/announce.ts';
import { inWords } from '../bridge/in-words.ts';

type EndedJob = Pick<AppJob, 'kind' | 'state' | 'error'>;

/** What a sentence about a job begins with, by its kind */
const JOB_WORDS: Readonly<Record<string, string>> = {
  backup_export: 'The backup',
  backup_verify: 'The backup check',
  backup_restore: 'The restore',
  prospect_audit: 'The prospect teardown',
  report_export: 'The report export',
  report_month_export: 'The monthly report export',
  site_export: 'The site export',
  site_purge: 'Removing the site',
  crawl: 'The crawl',
  snapshot: 'The snapshot',
  gsc_backfill: 'The Search Console backfill',
  dfs_run: 'The paid DataForSEO run',
  dfs_collect: 'Collecting the waiting DataForSEO results',
  geo_grid: 'The Maps grid',
  visibility_batch: 'The AI visibility batch',
  alert_checks: 'The alert checks',
  run_due: 'The scheduled run',
  work_order_submit: 'The Work Order submission',
};

const ENDS: Readonly<Partial<Record<AppJob['state'], string>>> = {
  cancelled: 'It was cancelled.',
  interrupted: 'It was interrupted.',
  failed: 'It failed.',
};

/** One line on why a job brought nothing: null when it succeeded. */
export function jobProblem({ state, error }: EndedJob): string | null {
  if (state === 'succeeded') return null;
  const end = state === 'interrupted' ? 'It was interrupted before it finished.' : ENDS[state];
  return [end ?? `It is still ${state}.`, error && inWords(error)].filter(Boolean).join(' ');
}

export function jobAnnouncement({ kind, state, error }: EndedJob): { text: string; politeness: Politeness } {
  const subject = ownEntry(JOB_WORDS, kind) ?? `The ${kind.replaceAll('_', ' ')} job`;
  if (state === 'succeeded') return { text: `${subject} finished.`, politeness: 'polite' };
  const words = [`${subject} did not finish.`, ENDS[state] ?? 'It failed.', error?.message];
  return { text: words.filter(Boolean).join(' '), politeness: 'assertive' };
}
