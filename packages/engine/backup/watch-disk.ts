import { freeBytesAt } from './free-space.ts';

const LOOK_EVERY_MS = 1_000;

/**
 * Aborts once less than half of the room is left that a folder's drive has now. What writes without end would otherwise
 * leave none for the workspace beside it.
 */
export function watchDisk(folder: string, freeBytes = freeBytesAt): Disposable & { signal: AbortSignal } {
  const full = new AbortController();
  const before = freeBytes(folder) ?? 0;
  const looks = setInterval(() => {
    if ((freeBytes(folder) ?? before) < before / 2) full.abort();
  }, LOOK_EVERY_MS);
  return { signal: full.signal, [Symbol.dispose]: () => clearInterval(looks) };
}
