import type { Handlers } from '../server/handler.ts';

const USUAL_WAIT_MS = 25_000;

export const jobHandlers = {
  'jobs.list': (filter, { jobs }) => jobs.list(filter),
  'jobs.get': ({ jobId }, { jobs }) => ({ job: jobs.get(jobId) }),
  'jobs.wait': ({ jobId, timeoutMs = USUAL_WAIT_MS }, { jobs }) => jobs.wait(jobId, timeoutMs),
  'jobs.cancel': ({ jobId }, { jobs }) => jobs.cancel(jobId),
} satisfies Partial<Handlers>;
