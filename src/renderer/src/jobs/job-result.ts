import type { AppJob } from '#bridge/records/app-job.ts';

/** A figure from the summary of a finished job. Null when it isn't there: never 0. */
export function jobNumber({ result }: Pick<AppJob, 'result'>, key: string): number | null {
  const value = result?.[key];
  return typeof value === 'number' && Number.isFinite(value) ? value : null;
}

export function jobString({ result }: Pick<AppJob, 'result'>, key: string): string | null {
  const value = result?.[key];
  return typeof value === 'string' ? value : null;
}
