import type { Clock } from '../clock.ts';

/** Waits for a while, and throws once it is no longer worth it. */
export async function pause(clock: Clock, milliseconds: number, signal: AbortSignal): Promise<void> {
  const { promise, resolve } = Promise.withResolvers<void>();
  const over = () => resolve();
  const takeBack = clock.after(milliseconds, over);
  signal.addEventListener('abort', over, { once: true });
  if (signal.aborted) over();
  await promise;
  takeBack();
  signal.removeEventListener('abort', over);
  signal.throwIfAborted();
}
