import type { DfsRunResult } from '#shared/daemon-registry/outputs/dfs-runs.ts';
import type { Stored } from '../service-context.ts';
import { spendHeadroom } from './spend-headroom.ts';

/** What a run answers, in which all that isn't given came to nothing. */
export function runResult(
  { stores }: Stored,
  run: Pick<DfsRunResult, 'action' | 'mode'> & Partial<DfsRunResult>,
): DfsRunResult {
  return {
    dryRun: false,
    estimatedMicros: 0,
    actualMicros: 0,
    cacheHits: 0,
    cacheMisses: 0,
    submittedTasks: 0,
    collectedTasks: 0,
    observationsRecorded: 0,
    details: {},
    headroom: spendHeadroom({ stores }),
    ...run,
  };
}
