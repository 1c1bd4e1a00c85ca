import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { ControlStore } from './control-store.ts';

export type TransitionKind = 'migration' | 'restore' | 'rollback';
export type TransitionPhase = 'staged' | 'validated' | 'confirmed' | 'switched' | 'complete' | 'failed';

/** SQLite takes a limit of -1 for none. */
export const ALL_TRANSITIONS = -1;

/** How far a move of the workspace from one generation to another has come. */
export interface GenerationTransition {
  transition_id: string;
  kind: TransitionKind;
  source_generation_id: string;
  target_generation_id: string;
  phase: TransitionPhase;
  source_schema: number;
  target_schema: number;
  /** The hash of the whole target file, from when it was checked. */
  target_sha256: string | null;
  created_at: string;
  updated_at: string;
  error_class: string | null;
}

export type NewTransition = {
  kind: TransitionKind;
  sourceGenerationId: string;
  targetGenerationId: string;
  sourceSchema: number;
  targetSchema: number;
} & Optional<{ transitionId: string; phase: TransitionPhase; targetSha256: string | null }>;

export function recordTransition({ db }: ControlStore, transition: NewTransition): GenerationTransition {
  return writeTx(
    db,
    () =>
      get<GenerationTransition>(
        db,
        `INSERT INTO generation_transition (transition_id, kind, source_generation_id, target_generation_id, phase,
           source_schema, target_schema, target_sha256, created_at, updated_at)
         VALUES (:transitionId, :kind, :sourceGenerationId, :targetGenerationId, :phase, :sourceSchema,
           :targetSchema, :targetSha256, :now, :now)
         RETURNING *`,
        {
          transitionId: transition.transitionId ?? `trn_${uuidv7()}`,
          kind: transition.kind,
          sourceGenerationId: transition.sourceGenerationId,
          targetGenerationId: transition.targetGenerationId,
          phase: transition.phase ?? 'staged',
          sourceSchema: transition.sourceSchema,
          targetSchema: transition.targetSchema,
          targetSha256: transition.targetSha256 ?? null,
          now: isoUtcNow(),
        },
      )!,
  );
}

/** Moves a transition to another phase. What is already known of its target's hash or its failure stays. */
export function updateTransitionPhase(
  { db }: ControlStore,
  transitionId: string,
  phase: TransitionPhase,
  {
    targetSha256 = null,
    errorClass = null,
  }: Optional<{ targetSha256: string | null; errorClass: string | null }> = {},
): void {
  writeTx(db, () =>
    run(
      db,
      `UPDATE generation_transition
       SET phase = :phase, updated_at = :now, target_sha256 = ifnull(:targetSha256, target_sha256),
         error_class = ifnull(:errorClass, error_class)
       WHERE transition_id = :transitionId`,
      { transitionId, phase, targetSha256, errorClass, now: isoUtcNow() },
    ),
  );
}

/** The transitions that neither ended nor failed, oldest first. */
export function listPendingTransitions({ db }: ControlStore): GenerationTransition[] {
  return all(
    db,
    `SELECT * FROM generation_transition WHERE phase NOT IN ('complete', 'failed')
     ORDER BY created_at, transition_id`,
  );
}

/** The newest transitions, whatever became of them. */
export function listTransitions({ db }: ControlStore, limit = 50): GenerationTransition[] {
  return all(
    db,
    'SELECT * FROM generation_transition ORDER BY created_at DESC, transition_id DESC LIMIT :limit',
    { limit },
  );
}
