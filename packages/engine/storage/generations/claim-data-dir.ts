import { PRODUCT_NAME } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import type { DataDirLayout } from '../data-dir.ts';
import { acquireServiceLock, type ServiceLock } from '../service-lock.ts';

export type ClaimOptions = Optional<{
  /** False leaves it to the caller that nothing else uses the data directory. */
  acquireLock: boolean;
  instanceId: string;
  lockTimeoutMs: number;
}>;

/** Takes the service lock, or refuses with what to do about its holder. */
export async function claimDataDir(
  layout: DataDirLayout,
  { acquireLock = true, instanceId = `inst_${uuidv7()}`, lockTimeoutMs }: ClaimOptions,
  next: string,
): Promise<ServiceLock | null> {
  if (!acquireLock) return null;
  const lock = await acquireServiceLock(layout.lockDb, instanceId, lockTimeoutMs);
  if (lock) return lock;
  throw new AppError(
    'storage_unavailable',
    `${PRODUCT_NAME} workspace is already locked by another active instance.`,
    { lockDb: 'service-lock.db' },
    next,
  );
}
