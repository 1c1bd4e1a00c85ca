import { PRODUCT_NAME } from '#shared/brand.ts';
import { AppError, type ErrorDetails } from '#shared/errors/app-error.ts';
import { fromSqlite } from '#shared/errors/database-error.ts';

export type StoreKey = 'control' | 'dfs' | 'gsc' | 'workspace';

export interface StoreInfo {
  file: string;
  holds: string;
  /** What a person loses by starting the store again empty; null where that is never offered. */
  reinitialiseConsequence: string | null;
}

export const STORE_INFO: Record<StoreKey, StoreInfo> = {
  control: {
    file: 'control.db',
    holds: 'the workspace identity, owner and agent tokens, and settings',
    reinitialiseConsequence: null,
  },
  dfs: {
    file: 'dfs.db',
    holds: 'the DataForSEO spend ledger that enforces spend caps, plus the DataForSEO cache',
    reinitialiseConsequence: 'spend history restarts from zero, so spend caps no longer see earlier spend',
  },
  gsc: {
    file: 'gsc.db',
    holds: 'the daily Google Search Console history',
    reinitialiseConsequence: 'Search Console history starts empty and has to be backfilled again',
  },
  workspace: {
    file: 'workspace.db',
    holds: 'sites, collection runs, findings, leads and Work Orders',
    reinitialiseConsequence: 'the portfolio starts empty (no sites, runs, findings or Work Orders)',
  },
};

export interface MissingStore {
  store: StoreKey;
  /** The file as shown to a person. */
  file: string;
  state: 'absent' | 'empty';
}

export interface FailedStep {
  version: number;
  name: string;
}

export function describeMissing({ store, file, state }: MissingStore): string {
  const { holds } = STORE_INFO[store];
  return state === 'absent'
    ? `${file} is missing; it holds ${holds}`
    : `${file} is empty (it has no tables); it holds ${holds}`;
}

/** A database that should hold data is gone or empty. Nothing is created in its place. */
export class StoreMissingError extends AppError {
  override readonly name = 'StoreMissingError';
  readonly stores: MissingStore[];

  constructor(stores: MissingStore[], extraDetails: ErrorDetails = {}) {
    const phrases = stores.map(describeMissing);
    const found =
      phrases.length === 1 ? phrases[0] : `${phrases.length} databases are unusable: ${phrases.join('; ')}`;
    const { next, recovery } = missingStoreRecovery(stores);
    super(
      'storage_unavailable',
      `This ${PRODUCT_NAME} workspace is established, but ${found}. Nothing was created or changed.`,
      {
        reason: 'store_missing',
        stores: stores.map((entry) => ({ ...entry })),
        created: false,
        recovery,
        ...extraDetails,
      },
      next,
    );
    this.stores = stores;
  }
}

function missingStoreRecovery(stores: MissingStore[]): { next: string; recovery: string[] } {
  if (stores.some(({ store }) => store === 'control')) {
    return {
      next:
        `Restore control.db from a ${PRODUCT_NAME} backup. control.db holds the workspace identity, so it cannot be ` +
        'reinitialised; to start a brand-new workspace instead, move this data directory aside first.',
      recovery: ['restore_backup'],
    };
  }
  const files = stores.map(({ file }) => file).join(' and ');
  const consequences = stores
    .map(({ store, file }) => `${file}: ${STORE_INFO[store].reinitialiseConsequence}`)
    .join('; ');
  return {
    next:
      `Restore ${files} from a ${PRODUCT_NAME} backup. If a file cannot be recovered, explicitly reinitialise just ` +
      `that store; it then starts empty (${consequences}).`,
    recovery: ['restore_backup', 'reinitialise_store'],
  };
}

/** The newer one's logs would stay there, and be played into the older databases. */
export const COPY_INTO_EMPTY =
  'If you copied an older data folder over this one, move this one elsewhere first, then copy the older one again.';

/** SQLite's checks for damage. The second one compares the indexes with their tables as well, and takes far longer. */
export type DatabaseCheck = 'quick_check' | 'integrity_check';

export class StoreCorruptError extends AppError {
  override readonly name = 'StoreCorruptError';
  readonly store: StoreKey;

  constructor(store: StoreKey, file: string, problems: string[], check: 'open' | DatabaseCheck) {
    const found = check === 'open' ? 'could not be read as an SQLite database' : `failed PRAGMA ${check}`;
    super(
      'storage_unavailable',
      `${file} ${found} and was not opened; it holds ${STORE_INFO[store].holds}. Nothing was changed.`,
      {
        reason: 'store_corrupt',
        store,
        file,
        check,
        problems: problems.slice(0, 20),
        recovery: ['restore_backup'],
      },
      `Restore ${file} from a ${PRODUCT_NAME} backup. Keep the damaged file for diagnosis rather than deleting it. ${COPY_INTO_EMPTY}`,
    );
    this.store = store;
  }
}

export class SchemaTooNewError extends AppError {
  override readonly name = 'SchemaTooNewError';
  readonly store: StoreKey;
  readonly version: number;
  readonly supportedVersion: number;

  constructor(store: StoreKey, file: string, version: number, supportedVersion: number) {
    super(
      'maintenance',
      `${file} is at schema version ${version}, but this ${PRODUCT_NAME} build only understands up to version ` +
        `${supportedVersion}. It was not opened or changed.`,
      { reason: 'schema_too_new', store, file, version, supportedVersion, recovery: ['update_app'] },
      `Update ${PRODUCT_NAME} to the version that last opened this workspace (or newer).`,
    );
    this.store = store;
    this.version = version;
    this.supportedVersion = supportedVersion;
  }
}

export class SchemaTooOldError extends AppError {
  override readonly name = 'SchemaTooOldError';
  readonly store: StoreKey;

  constructor(store: StoreKey, file: string, version: number, oldestSupported: number) {
    super(
      'maintenance',
      `${file} is at schema version ${version}, below the oldest version this ${PRODUCT_NAME} build can upgrade ` +
        `(${oldestSupported}). It was not opened or changed.`,
      { reason: 'schema_too_old', store, file, version, oldestSupported },
    );
    this.store = store;
  }
}

export class MigrationRequiredError extends AppError {
  override readonly name = 'MigrationRequiredError';

  constructor(store: StoreKey, file: string, version: number, targetVersion: number) {
    super(
      'maintenance',
      `${file} is at schema version ${version} and needs migrating to version ${targetVersion} before it can be ` +
        'opened for writing. It was not changed.',
      { reason: 'migration_required', store, file, version, targetVersion },
      'Open the workspace through WorkspaceManager.open(), which upgrades a copied generation and switches to it ' +
        'atomically.',
    );
  }
}

export interface MigrationFailure {
  store: StoreKey;
  file: string;
  fromVersion: number;
  toVersion: number;
  /** The step that was running, or null when every step had run. */
  failedStep: FailedStep | null;
  cause: unknown;
  /** Whether the upgrade ran on a copied generation. */
  copied?: boolean;
}

export class MigrationFailedError extends AppError {
  override readonly name = 'MigrationFailedError';
  readonly store: StoreKey;
  readonly fromVersion: number;
  readonly toVersion: number;
  readonly failedStep: FailedStep | null;

  constructor({ store, file, fromVersion, toVersion, failedStep, cause, copied = false }: MigrationFailure) {
    const where = failedStep
      ? `at step ${failedStep.version} (${failedStep.name})`
      : 'while rebuilding views or checking foreign keys';
    const kept = copied
      ? `the copied generation was discarded and the active generation is unchanged at version ${fromVersion}`
      : `it was rolled back and the database is unchanged at version ${fromVersion}`;
    super(
      'maintenance',
      `Upgrading ${file} from schema version ${fromVersion} to ${toVersion} failed ${where}; ${kept}.`,
      {
        reason: 'migration_failed',
        store,
        file,
        fromVersion,
        toVersion,
        failedStep: failedStep && { version: failedStep.version, name: failedStep.name },
        cause: cause instanceof Error ? cause.message : String(cause),
      },
      nextAfterFailedUpgrade(cause),
    );
    this.store = store;
    this.fromVersion = fromVersion;
    this.toVersion = toVersion;
    this.failedStep = failedStep;
    this.cause = cause;
  }
}

/**
 * SQLite's results for missing rights, a database in use, a disk that can't be written to, one that fails, one that is
 * full, and a file that can't be opened.
 */
const OUTSIDE_CAUSES = [3, 5, 6, 8, 10, 13, 14];

/** Whether a database could not be used for a reason that lies outside its file. */
export function hasOutsideCause(error: unknown): boolean {
  const { errcode } = (error ?? {}) as { errcode?: unknown };
  return typeof errcode === 'number' && OUTSIDE_CAUSES.includes(errcode & 0xff);
}

function nextAfterFailedUpgrade(cause: unknown): string {
  if (hasOutsideCause(cause)) {
    const { message, next } = fromSqlite(cause);
    return `${message} ${next}`;
  }
  return (
    'Nothing was changed. Keep this workspace as it is and report the error; it is most likely a ' +
    `${PRODUCT_NAME} bug rather than a problem with your data.`
  );
}
