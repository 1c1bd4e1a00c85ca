import type { SetupProgress } from './calls/setup-calls.ts';

type Origin = SetupProgress['origin'];

export interface SetupLaunch {
  /** The guide opens by itself. */
  open: boolean;
  reason: SetupProgress['status'] | Origin | 'unknown';
}

/** A workspace that has sites already counts as set up. */
export function newSetupProgress(now: string, origin: Origin = 'fresh_install'): SetupProgress {
  const isFresh = origin === 'fresh_install';
  return {
    version: 1,
    status: isFresh ? 'in_progress' : 'completed',
    currentStep: isFresh ? 'welcome' : 'done',
    steps: {},
    origin,
    startedAt: now,
    updatedAt: now,
  };
}

/** What was saved decides; without it, whether there are sites. Their number is null until the service has told it. */
export function decideSetupLaunch(progress: SetupProgress | null, siteCount: number | null): SetupLaunch {
  if (progress) return { open: progress.status === 'in_progress', reason: progress.status };
  if (siteCount === null) return { open: false, reason: 'unknown' };
  return siteCount > 0
    ? { open: false, reason: 'existing_workspace' }
    : { open: true, reason: 'fresh_install' };
}
