import { useEffect, useEffectEvent, useState } from 'react';
import type { SetupProgress } from '#bridge/calls/setup-calls.ts';
import { decideSetupLaunch, newSetupProgress } from '#bridge/setup-progress.ts';
import { invoke } from '../bridge/invoke.ts';
import { useCall } from '../bridge/use-call.ts';

/**
 * How far the setup guide has come. Once in the life of a window it is decided whether the guide opens by itself: as
 * soon as there is a record of it, or else a number of sites to go by.
 */
export function useSetupGuide(siteCount: number | null, mayOpen: boolean, onOpen: () => void) {
  const saved = useCall('setup.state', {}).data;
  const [progress, setProgress] = useState<SetupProgress | null>(null);
  const [isDecided, setIsDecided] = useState(false);

  const decide = useEffectEvent((found: SetupProgress | null) => {
    const { open, reason } = decideSetupLaunch(found, siteCount);
    if (reason === 'unknown') return;
    setIsDecided(true);
    if (reason === 'fresh_install' || reason === 'existing_workspace') {
      const fresh = newSetupProgress(new Date().toISOString(), reason);
      setProgress(fresh);
      // If it can't be saved, the next window decides again.
      invoke('setup.save', { progress: fresh }).catch(() => {});
    } else setProgress(found);
    if (open && mayOpen) onOpen();
  });
  useEffect(() => {
    if (!isDecided && saved) decide(saved.progress);
  }, [isDecided, saved, siteCount]);

  /** Where it stopped. The guide itself saves, once it moves on. */
  function openAgain() {
    const now = new Date().toISOString();
    const last = progress ?? saved?.progress ?? newSetupProgress(now);
    const currentStep = last.currentStep === 'done' ? 'welcome' : last.currentStep;
    setProgress({ ...last, status: 'in_progress', currentStep, updatedAt: now });
    setIsDecided(true);
    onOpen();
  }

  return { progress, setProgress, openAgain };
}
