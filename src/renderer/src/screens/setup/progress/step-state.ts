import type { SetupProgress } from '#bridge/calls/setup-calls.ts';
import type { ChecklistItem } from '#shared/setup/setup-checklist.ts';
import { SETUP_STEP_IDS, type SetupStepId } from '#shared/setup/setup-steps.ts';

export type StepState = 'done' | 'skipped' | 'todo' | 'unknown';

/** How a step stands, by what is really set up. The recorded answers only tell what was skipped from what is to do. */
export function setupStepState(
  step: SetupStepId,
  items: readonly ChecklistItem[],
  { steps }: Pick<SetupProgress, 'steps'>,
): StepState {
  const own = items.filter((item) => item.step === step);
  if (own.length === 0) return steps[step] ?? 'todo';
  const needed = own.filter(({ state }) => state !== 'optional');
  const isUnknown = own.some(({ state }) => state === 'unknown');
  const isSetUp = (needed.length > 0 ? needed : own).every(isReady);
  if (isSetUp && !isUnknown) return 'done';
  if (steps[step]) return 'skipped';
  return isUnknown ? 'unknown' : 'todo';
}

/** An item that needs nothing more. */
export function isReady({ state }: ChecklistItem): boolean {
  return state === 'pass' || state === 'not_needed';
}

/** Where there is something left to do; the last step where there is nothing. */
export function firstUnfinished(states: Readonly<Record<SetupStepId, StepState>>): SetupStepId {
  return SETUP_STEP_IDS.find((step) => step !== 'welcome' && states[step] !== 'done') ?? 'done';
}
