import { setTimeout as wait } from 'node:timers/promises';
import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { DaemonClient } from '../socket/daemon-client.ts';
import { DaemonRefusedError, DaemonUnavailableError } from '../socket/link-errors.ts';

export type DaemonPing = DaemonOutput<'daemon.ping'>;

/** Where a service is expected: on its data directory's socket, or on one given explicitly. */
export interface DaemonTarget extends Optional<{ socketPath: string }> {
  dataDir: string;
}

type WaitOptions = Optional<{ timeoutMs: number; intervalMs: number }>;

/** The service's answer, or null when none is running or it did not answer in time. */
export async function pingDaemon(target: DaemonTarget, timeoutMs = 1500): Promise<DaemonPing | null> {
  const client = new DaemonClient(target);
  try {
    return await client.ping(timeoutMs);
  } catch (error) {
    if (error instanceof DaemonUnavailableError) return null;
    if (error instanceof AppError && error.code === 'timeout') return null;
    throw error;
  } finally {
    client.close();
  }
}

/** The first answer of a service that is starting, or null when the time is up or the caller says to stop. */
export async function waitForDaemon(
  target: DaemonTarget,
  {
    timeoutMs = 15_000,
    intervalMs = 150,
    isAborted = () => false,
  }: WaitOptions & Optional<{ isAborted: () => boolean }> = {},
): Promise<DaemonPing | null> {
  const deadline = performance.now() + timeoutMs;
  while (true) {
    const answer = await pingDaemon(target, 800).catch(() => null);
    if (answer || isAborted() || performance.now() >= deadline) return answer;
    await wait(intervalMs);
  }
}

/** Whether the service fell silent and its process ended before the time was up. */
export async function waitForDaemonExit(
  target: DaemonTarget,
  pid: number | null,
  { timeoutMs = 20_000, intervalMs = 150 }: WaitOptions = {},
): Promise<boolean> {
  const deadline = performance.now() + timeoutMs;
  while (true) {
    const isRunning = (await isAnswering(target)) || (pid !== process.pid && isProcessAlive(pid));
    if (!isRunning || performance.now() >= deadline) return !isRunning;
    await wait(intervalMs);
  }
}

export function isProcessAlive(pid: number | null): boolean {
  if (pid === null || !Number.isInteger(pid) || pid <= 0) return false;
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    // It exists, and is another user's.
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/** A service that refuses us is still running. */
async function isAnswering(target: DaemonTarget): Promise<boolean> {
  try {
    return (await pingDaemon(target, 500)) !== null;
  } catch (error) {
    return error instanceof DaemonRefusedError;
  }
}
