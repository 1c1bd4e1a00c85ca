import { AppError, type ErrorBody } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { startWorker } from '../install/start-worker.ts';
import type { BackupTask, BackupTasks } from './backup-tasks.ts';
import type { BackupProgress, Watching } from './read-archive.ts';

export interface BackupRequest<Task extends BackupTask> {
  task: Task;
  input: Parameters<BackupTasks[Task]>[0];
}

export type BackupAnswer = { progress: BackupProgress } | { result: unknown } | { error: ErrorBody };

/**
 * Does what takes long with whole workspaces in a process of its own, so that whoever asks goes on answering. It can't
 * be a thread: closing a copied database file there would undo the locks that the service holds on the original.
 */
export async function inBackupProcess<Task extends BackupTask>(
  task: Task,
  input: BackupRequest<Task>['input'],
  { onProgress, signal }: Optional<Watching> = {},
): Promise<Awaited<ReturnType<BackupTasks[Task]>>> {
  signal?.throwIfAborted();
  const worker = startWorker(import.meta.url, 'backup-worker', [], 'advanced');
  const ended = Promise.withResolvers<BackupAnswer | null>();
  let last: BackupAnswer | null = null;
  worker.on('message', (answer: BackupAnswer) => {
    if ('progress' in answer) onProgress?.(answer.progress);
    else last = answer;
  });
  worker.on('error', ended.reject);
  worker.on('exit', () => ended.resolve(last));
  const breakOff = () => worker.connected && worker.disconnect();
  signal?.addEventListener('abort', breakOff);
  try {
    worker.send({ task, input } satisfies BackupRequest<Task>);
    const answer = await ended.promise;
    signal?.throwIfAborted();
    if (answer && 'result' in answer) return answer.result as Awaited<ReturnType<BackupTasks[Task]>>;
    if (answer && 'error' in answer) throw AppError.fromBody(answer.error);
    throw new AppError('internal', 'The work on the backup was cut short.', {}, 'Try again.');
  } finally {
    signal?.removeEventListener('abort', breakOff);
  }
}
