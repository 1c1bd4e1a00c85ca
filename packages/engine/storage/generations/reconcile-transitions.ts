import { existsSync } from 'node:fs';
import { getAuthority, switchActiveGeneration, type WorkspaceAuthority } from '../control/authority.ts';
import type { ControlStore } from '../control/control-store.ts';
import {
  ALL_TRANSITIONS,
  type GenerationTransition,
  listPendingTransitions,
  listTransitions,
  updateTransitionPhase,
} from '../control/generation-transitions.ts';
import { type DataDirLayout, generationDbPath } from '../data-dir.ts';
import { sha256File } from '../sha256-file.ts';
import { verifyGenerationFile } from './check-generation.ts';

/** Settles what a killed process left half-way between two generations, before any of them is opened. */
export function reconcileTransitions(
  layout: DataDirLayout,
  control: ControlStore,
  authority: WorkspaceAuthority,
  supportedSchema: number,
): WorkspaceAuthority {
  let current = authority;
  for (const transition of listPendingTransitions(control)) {
    current = settle(layout, control, current, transition, supportedSchema);
  }
  return current;
}

/**
 * After a failed upgrade of a workspace in use: makes the control database name the generation that is still
 * written to, now and at the next start. Throws when that can't be made sure.
 */
export function returnToGeneration(
  layout: DataDirLayout,
  control: ControlStore,
  held: WorkspaceAuthority,
): WorkspaceAuthority {
  let authority = getAuthority(control)!;
  const { active_generation_id: active } = authority;
  if (active !== held.active_generation_id) {
    authority = switchActiveGeneration(control, authority, held.active_generation_id);
    // The transition that led there need not be the latest by its time: a clock may have been set back.
    const madeActive = listTransitions(control, ALL_TRANSITIONS).find(
      ({ target_generation_id, phase }) => target_generation_id === active && phase !== 'failed',
    );
    if (madeActive) failAsInvalid(control, madeActive);
  }
  if (listPendingTransitions(control).some((transition) => isReadyToSwitch(layout, authority, transition))) {
    throw new Error('The next start would switch to a copy that lacks what is written from now on.');
  }
  return authority;
}

function settle(
  layout: DataDirLayout,
  control: ControlStore,
  authority: WorkspaceAuthority,
  transition: GenerationTransition,
  supportedSchema: number,
): WorkspaceAuthority {
  const { transition_id: id, source_generation_id: source, target_generation_id: target } = transition;
  const verify = (generationId: string, schema: number) => {
    const file = generationDbPath(layout, generationId);
    verifyGenerationFile(file, authority.workspace_id, generationId, Math.max(supportedSchema, schema));
  };

  if (authority.active_generation_id === target) {
    try {
      verify(target, transition.target_schema);
    } catch {
      verify(source, transition.source_schema);
      const back = switchActiveGeneration(control, authority, source);
      failAsInvalid(control, transition);
      return back;
    }
    updateTransitionPhase(control, id, 'complete');
    return authority;
  }

  if (!isReadyToSwitch(layout, authority, transition)) {
    const errorClass = transition.phase === 'staged' ? 'interrupted_preparation' : 'superseded';
    updateTransitionPhase(control, id, 'failed', { errorClass });
    return authority;
  }

  let switched: WorkspaceAuthority;
  try {
    verify(target, transition.target_schema);
    assertUnchanged(generationDbPath(layout, target), transition);
    switched = switchActiveGeneration(control, authority, target, id);
  } catch {
    failAsInvalid(control, transition);
    return authority;
  }
  updateTransitionPhase(control, id, 'complete');
  return switched;
}

/** Whether a checked copy of the active generation only waits to be switched to. */
function isReadyToSwitch(
  layout: DataDirLayout,
  authority: WorkspaceAuthority,
  transition: GenerationTransition,
): boolean {
  return (
    transition.kind === 'migration' &&
    ['validated', 'confirmed'].includes(transition.phase) &&
    transition.source_generation_id === authority.active_generation_id &&
    existsSync(generationDbPath(layout, transition.target_generation_id))
  );
}

function assertUnchanged(file: string, { target_sha256 }: GenerationTransition): void {
  if (target_sha256 === null || sha256File(file) === target_sha256) return;
  throw new Error('The copy is no longer the one that was checked.');
}

function failAsInvalid(control: ControlStore, { transition_id }: GenerationTransition): void {
  updateTransitionPhase(control, transition_id, 'failed', { errorClass: 'target_invalid' });
}
