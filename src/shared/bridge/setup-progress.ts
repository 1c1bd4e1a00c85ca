import { SETUP_SITE_UID, SETUP_STEP_IDS, type SetupStepId } from '#shared/setup/setup-steps.ts';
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

/**
 * What a file or the window gives as a record, with all that doesn't belong in one left out or made up for. Null when
 * it can't be told whether the guide was ended.
 */
export function parseSetupProgress(raw: unknown): SetupProgress | null {
  const fields: Record<keyof SetupProgress, unknown> = Object(raw);
  const { version, status, currentStep, origin, firstSiteUid } = fields;
  if (version !== 1) return null;
  if (status !== 'in_progress' && status !== 'completed' && status !== 'dismissed') return null;
  const startedAt = textOr(new Date(0).toISOString(), fields.startedAt);
  return {
    version,
    status,
    currentStep: isStep(currentStep) ? currentStep : 'welcome',
    steps: Object.fromEntries(Object.entries(Object(fields.steps)).filter(isAnswer)),
    origin: origin === 'existing_workspace' ? origin : 'fresh_install',
    startedAt,
    updatedAt: textOr(startedAt, fields.updatedAt),
    ...(typeof firstSiteUid === 'string' && SETUP_SITE_UID.test(firstSiteUid) && { firstSiteUid }),
  };
}

function isStep(value: unknown): value is SetupStepId {
  return SETUP_STEP_IDS.includes(value as SetupStepId);
}

function isAnswer([step, answer]: [string, unknown]): boolean {
  return isStep(step) && (answer === 'done' || answer === 'skipped');
}

function textOr(otherwise: string, value: unknown): string {
  return typeof value === 'string' ? value : otherwise;
}

/** What was saved decides; without it, whether there are sites. Their number is null until the service has told it. */
export function decideSetupLaunch(progress: SetupProgress | null, siteCount: number | null): SetupLaunch {
  if (progress) return { open: progress.status === 'in_progress', reason: progress.status };
  if (siteCount === null) return { open: false, reason: 'unknown' };
  return siteCount > 0
    ? { open: false, reason: 'existing_workspace' }
    : { open: true, reason: 'fresh_install' };
}
