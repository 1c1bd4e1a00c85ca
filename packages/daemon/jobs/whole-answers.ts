import type { ServiceContext } from '../service-context.ts';
import type { StartedJob } from './job-runner.ts';

/**
 * The latest answers too long for a job's result, which is stored and travels with lists of jobs. Only those who wait
 * get them, and several may wait for one job.
 */
const answers = new Map<string, object>();
const MOST_ANSWERS = 5;

export function keepAnswer(jobId: string, answer: object): void {
  answers.set(jobId, answer);
  if (answers.size > MOST_ANSWERS) answers.delete(answers.keys().next().value!);
}

/** The answer of a call that starts such a job, and waits for it unless it is told not to. */
export async function wholeAnswer<Result extends object>(
  { jobs }: ServiceContext,
  started: StartedJob<object>,
  isAsync = false,
): Promise<StartedJob<Result>> {
  if (isAsync) return { ...started, result: null };
  const ended = await jobs.finished(started);
  return { ...ended, result: (answers.get(ended.job.id) as Result | undefined) ?? null };
}
