import { lastingTime, steadyTime } from '#engine/storage/control/noted-time.ts';
import {
  lookupOperationReceipt,
  saveOperationReceipt,
} from '#engine/storage/workspace/operation-receipts.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { StartedJob } from '../jobs/job-runner.ts';
import type { ServiceContext } from '../service-context.ts';
import { requestHash } from './request-hash.ts';

const HOURS_KEPT = 24;

export interface RepeatableWrite {
  actor: string;
  method: string;
  idempotencyKey: string;
  input: object;
  /** Whether the work waits for something, so that no transaction can hold it together with its receipt. */
  waits: boolean;
}

const underWay = new WeakMap<ServiceContext, Map<string, Promise<unknown>>>();

/**
 * Does a write once for each actor, method and key. A repeat gets the first answer, in which a job that it started is
 * told of as it is now; other input is refused.
 */
export async function doOnce<Answer>(
  service: ServiceContext,
  write: RepeatableWrite,
  work: () => Answer | Promise<Answer>,
): Promise<Answer> {
  const writes = underWay.getOrInsertComputed(service, () => new Map());
  const name = JSON.stringify([write.actor, write.method, write.idempotencyKey]);
  const before = writes.get(name);
  const answer = (async () => {
    await before?.catch(() => {});
    return answerOnce(service, write, work);
  })();
  writes.set(name, answer);
  try {
    return await answer;
  } finally {
    if (writes.get(name) === answer) writes.delete(name);
  }
}

async function answerOnce<Answer>(
  { stores, jobs }: ServiceContext,
  { actor, method, idempotencyKey, input, waits }: RepeatableWrite,
  work: () => Answer | Promise<Answer>,
): Promise<Answer> {
  const hash = requestHash({ ...input, idempotencyKey: undefined });
  const now = steadyTime(stores.control);
  const earlier = lookupOperationReceipt(
    stores.workspace,
    actor,
    method,
    idempotencyKey,
    hash,
    HOURS_KEPT,
    now,
  );
  if (earlier.kind === 'replay') {
    const first = earlier.result as Answer;
    if (!startedJob(first)) return first;
    const job = jobs.find(first.job.id) ?? first.job;
    // One that the service's end cut short is done again, unless that could be charged twice.
    if (job.state !== 'interrupted' || job.paid) return { ...first, job, deduplicated: true };
  }
  if (earlier.kind === 'conflict') {
    throw new AppError(
      'conflict',
      `This idempotency key was used for another request in the last ${HOURS_KEPT} hours.`,
      { reason: 'idempotency_key_reused', method },
      'Repeat the first request as it was, or use a new key.',
    );
  }
  const keep = (answer: Answer): Answer => {
    // A price lapses long before its receipt would, and asking for it again buys nothing.
    if (!isPrice(answer)) {
      const savedAt = lastingTime(stores.control);
      saveOperationReceipt(stores.workspace, actor, method, idempotencyKey, hash, answer, savedAt);
    }
    return answer;
  };
  if (waits) return keep(await work());
  return joinWrites(stores.workspace.db, () => {
    const answer = work();
    if (answer instanceof Promise) throw new AppError('internal', `${method} waits inside its transaction.`);
    return keep(answer);
  });
}

/** Whether the answer tells of a job, which has gone on since. */
function startedJob(answer: unknown): answer is StartedJob {
  const { job, deduplicated } = (answer ?? {}) as Partial<StartedJob>;
  return Boolean(job) && deduplicated !== undefined;
}

function isPrice(answer: unknown): boolean {
  return (answer as { result?: { dryRun?: boolean } | null } | null)?.result?.dryRun === true;
}
