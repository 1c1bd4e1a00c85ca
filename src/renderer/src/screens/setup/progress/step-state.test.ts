/*
 * Checks setupStepState against items from the real deriveSetupChecklist rather than made-up ones,
 * so a change in how items are derived can fail these rows too.
 */
import { expect, test } from 'vitest';
import { deriveSetupChecklist, type SetupFacts } from '#shared/setup/setup-checklist.ts';
import type { SetupStepId } from '#shared/setup/setup-steps.ts';
import { type StepState, setupStepState } from './step-state.ts';

/**
 * The common ground for the rows, each of which overrides only what it is about. The backup is
 * null here, which is why the unread schedule row needs no facts of its own.
 */
const FACTS: SetupFacts = {
  service: { kind: 'unsupported', installed: false, enabled: false, answer: null },
  googleAccess: 'not_connected',
  pagespeedKey: true,
  dataforseo: false,
  siteCount: 1,
  backup: null,
};
const off = { kind: 'systemd', installed: true, enabled: false, answer: 'declined' } as const;

// Columns: title, step, changed facts, recorded answer, expected state. For example, an unread
// PageSpeed key keeps 'keys' from being done, so a recorded 'done' gives 'skipped' and no answer
// gives 'unknown'.
test.each<[string, SetupStepId, Partial<SetupFacts>, 'done' | 'skipped' | undefined, StepState]>([
  ['a step without items is what was answered', 'welcome', {}, 'done', 'done'],
  ['a service that nobody needs', 'service', {}, undefined, 'done'],
  ['a service that could be on', 'service', { service: off }, undefined, 'todo'],
  ['an optional login left out', 'keys', {}, undefined, 'done'],
  ['a keyring that can’t be read', 'keys', { pagespeedKey: null }, undefined, 'unknown'],
  ['the same, with an answer', 'keys', { pagespeedKey: null }, 'done', 'skipped'],
  ['a sign-in that ended after it was done', 'google', { googleAccess: 'expired' }, 'done', 'skipped'],
  ['a site removed since', 'site', { siteCount: 0 }, 'skipped', 'skipped'],
  ['an unread schedule', 'backup', {}, undefined, 'unknown'],
])('%s', (_what, step, facts, answer, state) => {
  const items = deriveSetupChecklist({ ...FACTS, ...facts });
  expect(setupStepState(step, items, { steps: answer ? { [step]: answer } : {} })).toBe(state);
});
