import { useEffect, useRef, useState } from 'react';
import type { SetupProgress } from '#bridge/calls/setup-calls.ts';
import { inWords } from '../../../bridge/in-words.ts';
import { invoke } from '../../../bridge/invoke.ts';

/** What changes in the record. Answers are added to those there are; no site forgets the one that was followed. */
export interface ProgressChange extends Partial<Pick<SetupProgress, 'status' | 'currentStep' | 'steps'>> {
  firstSiteUid?: string | null;
}

/**
 * Saves each move of the guide. It shows at once, whatever becomes of the saving: a move waits for nothing, and a record
 * that was not saved costs only the place at the next launch.
 */
export function useSavedProgress(progress: SetupProgress, onProgress: (next: SetupProgress) => void) {
  const [warning, setWarning] = useState<string | null>(null);
  // A check that began on an earlier step saves over what was saved since.
  const latest = useRef(progress);
  useEffect(() => {
    latest.current = progress;
  }, [progress]);

  async function save({ steps, firstSiteUid, ...changes }: ProgressChange): Promise<void> {
    const { firstSiteUid: lastSiteUid, ...last } = latest.current;
    const siteUid = firstSiteUid === undefined ? lastSiteUid : firstSiteUid;
    const next: SetupProgress = {
      ...last,
      status: 'in_progress',
      ...changes,
      steps: { ...last.steps, ...steps },
      updatedAt: new Date().toISOString(),
      ...(siteUid && { firstSiteUid: siteUid }),
    };
    latest.current = next;
    onProgress(next);
    try {
      await invoke('setup.save', { progress: next });
      setWarning(null);
    } catch (thrown) {
      const why = (thrown instanceof Error && inWords(thrown)) || 'unknown error';
      setWarning(
        `Your place in the setup guide could not be saved (${why}). The guide still works; if you close it, it may start again from an earlier step.`,
      );
    }
  }
  return { save, warning };
}
