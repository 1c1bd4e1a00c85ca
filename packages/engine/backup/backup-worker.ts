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
  const onProgress: Watching['onProgress'] = ({ stage, done, total }) => {
    const percent = total === 0 ? 100 : Math.floor((100 * done) / total);
    // A backup has thousands of pieces.
    if (told === `${stage} ${percent}`) return;
    told = `${stage} ${percent}`;
    tell({ progress: { stage, done: percent, total: 100 } });
  };
  const answer = await work(input, { signal: ending.signal, onProgress }).then(
    (result): BackupAnswer => ({ result }),
    (error): BackupAnswer => ({ error: toPlainAppError(error).toEnvelope().error }),
  );
  // A long answer is lost when the connection ends before all of it was sent.
  tell(answer, () => process.disconnect?.());
});

function tell(message: BackupAnswer, sent = () => {}): void {
  if (process.connected) process.send?.(message, sent);
}
