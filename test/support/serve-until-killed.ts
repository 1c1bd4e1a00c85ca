// A service in a process of its own, for tests that kill it in the middle of its jobs.
import type { JobHelpers } from '#daemon/jobs/job.ts';
import { startService } from '#daemon/service.ts';
import { jobTable } from './job-table.ts';
import { memorySecrets } from './memory-secrets.ts';

const [dataDir, stepsDone] = process.argv.slice(2);
const running = new Set<string>();

async function neverEnds(
  _payload: object,
  { jobId, cursor, saveCursor, progress }: JobHelpers,
): Promise<object> {
  saveCursor(((cursor as number | null) ?? 0) + 1);
  progress({ done: Number(stepsDone), total: 9 });
  running.add(jobId);
  if (running.size === 2) console.log('Both jobs are running.');
  return new Promise(() => {});
}

const { context } = await startService({
  dataDir,
  secrets: memorySecrets(),
  log: { info() {}, warn: console.error, error: console.error },
  jobKinds: jobTable({ gsc_backfill: neverEnds, crawl: neverEnds }),
});
const request = { payload: {} as never, actor: 'owner', idempotencyKey: 'key' };
context.jobs.start('gsc_backfill', request);
context.jobs.start('crawl', request);
