import { once } from 'node:events';
import { extname } from 'node:path';
import { Worker } from 'node:worker_threads';
import type { ChangedFile } from '../../repository/submitted-change.ts';
import type { CheckedClaims } from './audit-claims.ts';
import type { Grounds } from './grounds.ts';
import type { StandingPage } from './page-texts.ts';

export interface WorkToAudit {
  /** The files that an agent changed, with the folder of the mirror that holds them; without a repository a text for pages. */
  work:
    | { mirror: string; files: readonly ChangedFile[] }
    | { summary: string; pages: readonly StandingPage[] };
  grounds: Grounds;
}

/**
 * Checks what agents say in their work, one after the other. A text can be made so that it takes minutes, and neither the
 * service nor its store work, on which the window waits, may stand still for so long. So each call has a thread of its own.
 * Most checks take less time than that needs to start, so one takes many works.
 */
export async function auditWork(
  works: readonly WorkToAudit[],
  signal: AbortSignal,
): Promise<CheckedClaims[]> {
  // The same file runs from the sources and from a bundle.
  const worker = new Worker(new URL(`./claims-worker${extname(import.meta.url)}`, import.meta.url), {
    workerData: works,
    // Three million lines in another order take 1 GB. What earlier files took is only cleared once there is need.
    resourceLimits: { maxOldGenerationSizeMb: 1500 },
  });
  try {
    const [audits] = await once(worker, 'message', { signal });
    return audits;
  } finally {
    await worker.terminate();
  }
}
