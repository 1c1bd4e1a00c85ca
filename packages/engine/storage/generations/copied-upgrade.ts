import { mkdirSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { switchActiveGeneration, type WorkspaceAuthority } from '../control/authority.ts';
import type { ControlStore } from '../control/control-store.ts';
import { recordTransition, updateTransitionPhase } from '../control/generation-transitions.ts';
import { type CopiedFiles, copiedSchemaTransaction } from '../copied-schema.ts';
import { type DataDirLayout, generationDbPath } from '../data-dir.ts';
import { assertSchemaOpenable, inspectSchema, readSchemaVersion } from '../inspect-schema.ts';
import { applySchemaPlan, type MigrationProgress } from '../migrate.ts';
import { run } from '../query.ts';
import { quietly } from '../quietly.ts';
import { MigrationFailedError, SchemaTooNewError, SchemaTooOldError } from '../refusals.ts';
import { type SchemaDefinition, schemaTargetVersion } from '../schema-definition.ts';
import { sha256File } from '../sha256-file.ts';
import { APPLICATION_IDS, backupDatabase, DEFAULT_CACHE_KIB, openDatabase } from '../sqlite-file.ts';
import { GENERATION_ID, WORKSPACE_SCHEMA_VERSION } from '../workspace/workspace-store.ts';
import { inspectGenerationFile, openToRead, verifyGenerationFile } from './check-generation.ts';
import { generationRelPath, nextGenerationId } from './generation-files.ts';

/** Work on the copy beyond the numbered steps, inside their transaction. */
export interface ExtraStep {
  /** Always the version of the last numbered step: this is no way to make another. */
  targetSchemaVersion: number;
  migrate: (db: DatabaseSync, generationId: string) => void;
}

export type UpgradeOptions = Optional<{
  step: ExtraStep;
  /** The open connection of a workspace in use. Its writes must be held back, or the copy lacks them. */
  source: DatabaseSync;
}>;

/**
 * Copies the active generation, brings the copy to this build's schema, checks it, and only then makes it the active
 * one. The generation it was copied from is never written.
 */
export async function runCopiedGenerationUpgrade(
  layout: DataDirLayout,
  control: ControlStore,
  authority: WorkspaceAuthority,
  def: SchemaDefinition,
  { step, source }: UpgradeOptions = {},
): Promise<WorkspaceAuthority> {
  const targetSchema = schemaTargetVersion(def);
  if (step) assertStepVersion(step, targetSchema);
  const sourceId = authority.active_generation_id;
  const sourceFile = generationDbPath(layout, sourceId);
  const shownAs = generationRelPath(sourceId);
  const inspection = source ? inspectSchema(source, def) : inspectGenerationFile(sourceFile, def, shownAs);
  assertSchemaOpenable(inspection, def, shownAs);

  const targetId = nextGenerationId(sourceId, layout.generationsDir);
  const targetFile = generationDbPath(layout, targetId);
  // Fails if the folder is there, so that no other generation is ever written over.
  mkdirSync(dirname(targetFile), { mode: 0o700 });
  const { transition_id: transitionId } = recordTransition(control, {
    kind: 'migration',
    sourceGenerationId: sourceId,
    targetGenerationId: targetId,
    sourceSchema: inspection.version,
    targetSchema,
  });
  let switched: WorkspaceAuthority;
  try {
    await copyGeneration(sourceFile, source, targetFile);
    const files = { sourceDatabase: sourceFile, copiedDatabase: targetFile };
    migrateCopy({ ...files, generationId: targetId, shownAs }, def, step);
    const newestSchema = Math.max(WORKSPACE_SCHEMA_VERSION, targetSchema);
    verifyGenerationFile(targetFile, authority.workspace_id, targetId, newestSchema);
    updateTransitionPhase(control, transitionId, 'validated', { targetSha256: sha256File(targetFile) });
    updateTransitionPhase(control, transitionId, 'confirmed');
    switched = switchActiveGeneration(control, authority, targetId, transitionId);
  } catch (error) {
    // The copy goes first: if its failure can't be recorded, the next start still finds nothing to switch to.
    quietly(() => rmSync(dirname(targetFile), { recursive: true, force: true }));
    quietly(() => updateTransitionPhase(control, transitionId, 'failed', { errorClass: errorClass(error) }));
    throw error;
  }
  updateTransitionPhase(control, transitionId, 'complete');
  return switched;
}

function assertStepVersion({ targetSchemaVersion }: ExtraStep, currentSchemaVersion: number): void {
  if (targetSchemaVersion === currentSchemaVersion) return;
  throw new AppError(
    'invalid_input',
    `Workspace schema versions come from the numbered migration steps (current version ${currentSchemaVersion}); ` +
      `add a step to storage/schema/workspace instead of passing targetSchemaVersion ${targetSchemaVersion}.`,
    { targetSchemaVersion, currentSchemaVersion },
  );
}

async function copyGeneration(file: string, open: DatabaseSync | undefined, copy: string): Promise<void> {
  if (open) return backupDatabase(open, copy);
  using db = openToRead(file);
  await backupDatabase(db, copy);
}

interface Copy extends CopiedFiles {
  generationId: string;
  /** The generation it was copied from, as failures name it. */
  shownAs: string;
}

function migrateCopy(copy: Copy, def: SchemaDefinition, step: ExtraStep | undefined): void {
  using db = openDatabase(copy.copiedDatabase, {
    applicationId: APPLICATION_IDS.workspace,
    create: false,
    cacheKib: DEFAULT_CACHE_KIB.workspace,
  });
  const progress: MigrationProgress = { step: null };
  try {
    copiedSchemaTransaction(db, copy, () => {
      const inspection = inspectSchema(db, def);
      assertSchemaOpenable(inspection, def, copy.shownAs);
      const afterSteps = () => step?.migrate(db, copy.generationId);
      applySchemaPlan(db, def, inspection, { afterSteps }, progress);
      run(db, 'INSERT OR REPLACE INTO workspace_meta (key, value) VALUES (:key, :value)', {
        key: GENERATION_ID,
        value: copy.generationId,
      });
    });
  } catch (cause) {
    if (cause instanceof SchemaTooNewError || cause instanceof SchemaTooOldError) throw cause;
    throw new MigrationFailedError({
      store: def.store,
      file: copy.shownAs,
      fromVersion: readSchemaVersion(db),
      toVersion: schemaTargetVersion(def),
      failedStep: progress.step,
      cause,
      copied: true,
    });
  }
  db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
}

/** The word under which the journal keeps why an upgrade failed. */
function errorClass(error: unknown): string {
  if (!(error instanceof AppError)) return 'migration_error';
  return typeof error.details.reason === 'string' ? error.details.reason : error.code;
}
