import type { JobView } from '#shared/daemon-registry/outputs/jobs.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';
import { given } from './given.ts';

const ACTIVE_LIMIT = 200;
/** For the way there and back, on top of what the service waits by itself. */
const WAIT_SLACK_MS = 10_000;

export function jobHandlers(daemon: Daemon) {
  return {
    'jobs.list': async ({ siteUid, recentLimit }) => {
      const site = given({ siteUid });
      const [running, queued, recent] = await Promise.all([
        daemon.call('jobs.list', { ...site, state: 'running', limit: ACTIVE_LIMIT }),
        daemon.call('jobs.list', { ...site, state: 'queued', limit: ACTIVE_LIMIT }),
        daemon.call('jobs.list', {
          ...site,
          state: ['succeeded', 'failed', 'cancelled', 'interrupted'],
          limit: recentLimit,
        }),
      ]);
      // However many wait, those that run are among them.
      const active = [...running.jobs, ...queued.jobs].slice(0, ACTIVE_LIMIT);
      return { active: active.map(withSpend), recent: recent.jobs.map(withSpend) };
    },
    'jobs.get': async ({ jobId }) => (await daemon.call('jobs.get', { jobId })).job,
    'jobs.wait': ({ jobId, timeoutMs }) =>
      daemon.call('jobs.wait', { jobId, timeoutMs }, timeoutMs + WAIT_SLACK_MS),
  } satisfies Partial<AppHandlers>;
}

/** What a paid job cost, as far as its summary tells. */
function withSpend(job: JobView) {
  const micros = job.paid ? job.result?.actualMicros : null;
  const isKnown = typeof micros === 'number' && Number.isFinite(micros) && micros >= 0;
  return { ...job, spendMicros: isKnown ? Math.round(micros) : null };
}
