import { type Dir, opendirSync } from 'node:fs';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import type { WorkspaceAuthority } from '../control/authority.ts';
import type { ControlStore } from '../control/control-store.ts';
import { howToGoBack } from '../copies-of-replaced.ts';
import { type DataDirLayout, ensureWorkspaceDirs, generationDbPath, layoutFor } from '../data-dir.ts';
import { DatabaseLinks } from '../database-links.ts';
import { fileIdentity } from '../file-identity.ts';
import { orNothing } from '../or-nothing.ts';
import { quietly } from '../quietly.ts';
import { schemaTargetVersion } from '../schema-definition.ts';
import type { ServiceLock } from '../service-lock.ts';
import type { DfsStore } from '../spend/dfs-store.ts';
import type { GscStore } from '../warehouse/gsc-store.ts';
import type { WorkspaceStore } from '../workspace/workspace-store.ts';
import { verifyGenerationFile } from './check-generation.ts';
import { type ClaimOptions, claimDataDir } from './claim-data-dir.ts';
import { type ExtraStep, runCopiedGenerationUpgrade } from './copied-upgrade.ts';
import { listGenerationDbPaths } from './generation-files.ts';
import { holdWrites } from './hold-writes.ts';
import { movedAsideNote, reconcileInterruptedRestore } from './interrupted-restore.ts';
import { finishInterruptedSwitch } from './interrupted-switch.ts';
import { saveDamage } from './known-damage.ts';
import { type OpenStores, type OpenStoresOptions, openActiveWorkspace, openStores } from './open-stores.ts';
import { returnToGeneration } from './reconcile-transitions.ts';
import { reinitialiseMissingStore } from './reinitialise-missing-store.ts';
import { DEFAULT_WORKSPACE_SCHEMAS, type WorkspaceSchemas } from './workspace-schemas.ts';

export type OpenWorkspaceOptions = ClaimOptions &
  OpenStoresOptions &
  Optional<{ dataDir: string; schemas: Partial<WorkspaceSchemas> }>;

export interface WorkspaceParts extends OpenStores {
  layout: DataDirLayout;
  lock: ServiceLock | null;
  links: DatabaseLinks;
  schemas: WorkspaceSchemas;
}

/** An open workspace: the claim on its data directory and its four stores, from opening to closing. */
export class WorkspaceManager {
  readonly layout: DataDirLayout;
  readonly lock: ServiceLock | null;
  readonly schemas: WorkspaceSchemas;
  readonly control: ControlStore;
  readonly dfs: DfsStore;
  readonly gsc: GscStore;
  /** Present only when this opening created the workspace; it exists nowhere else. */
  readonly mintedOwnerToken: string | undefined;
  closed = false;
  readonly #folder: string;
  /** While it is open, no other folder gets its number. */
  readonly #openFolder: Dir;
  readonly #links: DatabaseLinks;
  #workspace: WorkspaceStore;
  #authority: WorkspaceAuthority;

  static readonly reinitialiseMissingStore = reinitialiseMissingStore;

  constructor(parts: WorkspaceParts) {
    this.layout = parts.layout;
    this.lock = parts.lock;
    this.schemas = parts.schemas;
    this.control = parts.control;
    this.dfs = parts.dfs;
    this.gsc = parts.gsc;
    this.mintedOwnerToken = parts.mintedOwnerToken;
    this.#folder = fileIdentity(this.layout.root);
    this.#openFolder = opendirSync(this.layout.root);
    this.#workspace = parts.workspace;
    this.#authority = parts.authority;
    this.#links = parts.links;
    this.#keepFiles();
  }

  static async open(options: OpenWorkspaceOptions = {}): Promise<WorkspaceManager> {
    const layout = layoutFor(options.dataDir);
    const schemas = { ...DEFAULT_WORKSPACE_SCHEMAS, ...options.schemas };
    finishInterruptedSwitch(layout.root);
    ensureWorkspaceDirs(layout);
    const lock = await claimDataDir(
      layout,
      options,
      'Stop the running daemon or connect to it over the local daemon socket instead of opening the database directly.',
    );
    const links = new DatabaseLinks(layout.root);
    try {
      await reconcileInterruptedRestore(layout.root);
      const note = movedAsideNote(layout.root);
      if (note) console.warn(note);
      // At once: to look through the databases can take minutes.
      const { controlDb, dfsDb, gscDb, lockDb } = layout;
      links.keep([controlDb, dfsDb, gscDb, lockDb, ...listGenerationDbPaths(layout)]);
      const stores = await openStores(layout, schemas, options);
      return new WorkspaceManager({ layout, lock, links, schemas, ...stores });
    } catch (error) {
      quietly(() => links.drop());
      lock?.release();
      if (error instanceof AppError) {
        const { reason, file } = error.details;
        const wayBack = reason === 'store_corrupt' ? howToGoBack(layout.root, String(file)) : null;
        const next = [error.next, wayBack, movedAsideNote(layout.root)].filter(Boolean).join(' ');
        if (next) Object.assign(error, { next });
      }
      throw error;
    }
  }

  get authority(): WorkspaceAuthority {
    return this.#authority;
  }

  /** The active generation's store. An upgrade puts another in its place, so ask for it each time. */
  get workspace(): WorkspaceStore {
    return this.#workspace;
  }

  get activeWorkspaceDbPath(): string {
    return generationDbPath(this.layout, this.#authority.active_generation_id);
  }

  /** Every generation's database on disk, the active one included. */
  listRetainedGenerationDbPaths(): string[] {
    return listGenerationDbPaths(this.layout);
  }

  verifyActiveGeneration(): number {
    const { workspace_id, active_generation_id } = this.#authority;
    const newestSchema = Math.max(
      schemaTargetVersion(this.schemas.workspace),
      this.#workspace.getSchemaVersion(),
    );
    return verifyGenerationFile(this.activeWorkspaceDbPath, workspace_id, active_generation_id, newestSchema);
  }

  /**
   * Moves the workspace to a fresh copy of its active generation, at this build's schema. Until that is done, writes
   * to the workspace store are refused as busy, since the copy could miss them.
   */
  async upgradeGeneration(step?: ExtraStep): Promise<WorkspaceAuthority> {
    if (this.closed) throw new AppError('storage_unavailable', 'WorkspaceManager is closed.');
    const { layout, control, schemas } = this;
    const previous = this.#workspace;
    using _held = holdWrites(previous.db);
    try {
      const options = { step, source: previous.db };
      const authority = await runCopiedGenerationUpgrade(
        layout,
        control,
        this.#authority,
        schemas.workspace,
        options,
      );
      this.#workspace = openActiveWorkspace(layout, authority, schemas.workspace);
      this.#authority = authority;
      this.#keepFiles();
    } catch (error) {
      this.#stayOnGeneration();
      throw error;
    }
    quietly(() => previous.close());
    return this.#authority;
  }

  /** Whether the data directory still lies where it was opened. What is written to one that was deleted is lost. */
  isInPlace(): boolean {
    try {
      return fileIdentity(this.layout.root) === this.#folder;
    } catch {
      // A drive that can't be read just now is not gone.
      return true;
    }
  }

  /** The files that another program replaced or deleted. What is written to them from now on is lost. */
  lostFiles(): string[] {
    return orNothing(() => this.#links.lostFiles());
  }

  /** Gives databases that another program deleted their names again. */
  putBack(): void {
    quietly(() => this.#links.putBack());
  }

  /** Given what a check found wrong with the warehouse, no later opening accepts that file. */
  close(warehouseProblems: string[] = []): void {
    if (this.closed) return;
    this.closed = true;
    // Only a database in its place has its log brought into it.
    this.putBack();
    for (const store of [this.#workspace, this.gsc, this.dfs]) quietly(() => store.close());
    if (warehouseProblems.length > 0) {
      quietly(() => saveDamage(this.control, this.layout.gscDb, warehouseProblems));
    }
    quietly(() => this.control.close());
    quietly(() => this.#links.drop());
    quietly(() => this.#openFolder.closeSync());
    this.lock?.release();
  }

  #keepFiles(): void {
    const { controlDb, dfsDb, gscDb, lockDb } = this.layout;
    const databases = [controlDb, this.activeWorkspaceDbPath, dfsDb, gscDb];
    this.#links.keep([...databases, ...(this.lock ? [lockDb] : [])]);
  }

  /** What is written from now on would be lost if the control database named another generation, now or later. */
  #stayOnGeneration(): void {
    try {
      this.#authority = returnToGeneration(this.layout, this.control, this.#authority);
    } catch {
      this.close();
    }
  }
}
