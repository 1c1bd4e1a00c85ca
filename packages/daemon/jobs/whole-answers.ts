import type { ServiceContext } from '../service-context.ts';
import type { StartedJob } from './job-runner.ts';

/** Answers too long for a job's result, which is stored and travels with lists of jobs. Only who waits gets them. */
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
  const answer = answers.get(ended.job.id) ?? null;
  answers.delete(ended.job.id);
  return { ...ended, result: answer as Result | null };
}
