import { useState } from 'react';
import { useEvent } from '../../../bridge/use-event.ts';

export interface LiveProgress {
  /** From 0 to 1 */
  fraction: number | null;
  stage: string | null;
}

const NOTHING: LiveProgress = { fraction: null, stage: null };

/** How far each job has come, by its id, as the service tells it while the jobs run. */
export function useLiveProgress(): ReadonlyMap<string, LiveProgress> {
  const [told, setTold] = useState<ReadonlyMap<string, LiveProgress>>(new Map());
  useEvent('daemon.event', ({ type, jobId, progress, stage }) => {
    if (type !== 'job' || !jobId || (progress === undefined && stage === undefined)) return;
    setTold((before) => {
      const { fraction, stage: lastStage } = before.get(jobId) ?? NOTHING;
      return new Map(before).set(jobId, { fraction: progress ?? fraction, stage: stage ?? lastStage });
    });
  });
  return told;
}
