import { type DaemonTarget, pingDaemon } from '#engine/daemon/await-daemon.ts';
import { logPathFor } from '#engine/daemon/log-paths.ts';
import { readLogTail } from '#engine/daemon/log-tail.ts';
import { scrubLogText } from '#engine/daemon/scrub-log-text.ts';
import { layoutFor } from '#engine/storage/data-dir.ts';
import { serviceLockHolder } from '#engine/storage/service-lock.ts';
import { CLI_NAME } from '#shared/brand.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { localTime } from '../local-time.ts';
import { isThere } from './check-data-dir.ts';
import { type Diagnosis, found } from './diagnosis.ts';
import { socketHolder } from './socket-holder.ts';

/** Whether a service answers, and if not, who is in its place. */
export async function checkService(target: DaemonTarget): Promise<Diagnosis> {
  const { lockDb, socketPath } = layoutFor(target.dataDir);
  let refusal: string | null = null;
  try {
    const answer = await pingDaemon(target);
    if (answer) {
      return found('ok', `Running since ${localTime(answer.startedAt)} (process ${answer.pid}).`);
    }
  } catch (error) {
    refusal = plainErrorMessage(error);
  }
  const listening = await socketHolder(target.socketPath ?? socketPath);
  const holder = serviceLockHolder(lockDb);
  const trouble = await lastTrouble(target.dataDir);
  if (!refusal && !holder && !listening) {
    const text = `Not running. The app starts it, and so does \`${CLI_NAME} serve\`.`;
    return found('note', text, trouble);
  }
  return found(
    'problem',
    refusal ?? 'A service holds the workspace and does not answer.',
    listening && `Process ${listening.pid} (${listening.name}) listens on the socket.`,
    holder && `Process ${holder.pid} has held the workspace since ${localTime(holder.acquiredAt)}.`,
    'Wait a moment if it is just starting or stopping. Otherwise end that process and start again.',
    trouble,
  );
}

/** The last entry in the log, when it is a warning or an error, with the first line of its reason. */
async function lastTrouble(dataDir: string): Promise<string | null> {
  if (!isThere(dataDir)) return null;
  const lines = (await readLogTail(logPathFor(dataDir), 200)) ?? [];
  const start = lines.findLastIndex((line) => /^\d/.test(line));
  if (!/^\S+ (warning|error) /.test(lines[start] ?? '')) return null;
  const entry = lines.slice(start, start + 2).map((line) => line.replace(/\s+/g, ' '));
  return `The log ends with: ${scrubLogText(entry.join(''))}`;
}
