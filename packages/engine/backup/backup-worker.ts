import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import { type BackupTask, backupTasks } from './backup-tasks.ts';
import type { BackupAnswer, BackupRequest } from './in-backup-process.ts';
import type { Watching } from './read-archive.ts';

type Work = (input: unknown, watching: Watching) => Promise<unknown>;

const ending = new AbortController();
// Nobody waits any more: what is half done is cleared away, also when the service was killed.
process.on('disconnect', () => ending.abort());
process.once('message', async ({ task, input }: BackupRequest<BackupTask>) => {
  const work = backupTasks[task] as Work;
  let told = '';
  try {
    const result = await work(input, {
      signal: ending.signal,
      // A backup has thousands of pieces.
      onProgress({ stage, done, total }) {
        const percent = total === 0 ? 100 : Math.floor((100 * done) / total);
        if (told === `${stage} ${percent}`) return;
        told = `${stage} ${percent}`;
        answer({ progress: { stage, done: percent, total: 100 } });
      },
    });
    answer({ result });
  } catch (error) {
    answer({ error: toPlainAppError(error).toEnvelope().error });
  }
  process.disconnect?.();
});

function answer(message: BackupAnswer): void {
  if (process.connected) process.send?.(message);
}
