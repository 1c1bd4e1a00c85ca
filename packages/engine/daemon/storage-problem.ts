import { CLI_NAME, PRODUCT_NAME } from '#shared/brand.ts';
import { AppError, type ErrorDetails } from '#shared/errors/app-error.ts';
import { howToGoBack } from '../storage/copies-of-replaced.ts';
import type { ReplaceableStore } from '../storage/generations/reinitialise-missing-store.ts';
import { COPY_INTO_EMPTY, type MissingStore, STORE_INFO, type StoreKey } from '../storage/refusals.ts';
import type { StoreInspection } from './inspect-stores.ts';

/** Why the stores cannot be opened as they are, and what a person can do about it. */
export interface StorageProblem {
  kind: StorageProblemKind;
  title: string;
  summary: string;
  nothingChanged: true;
  stores: StoreKey[];
  choices: StorageChoice[];
}

export interface StorageChoice {
  id: 'restore_backup' | 'reinitialise_store' | 'update_app' | 'report_problem';
  label: string;
  /** The command that does the same in a terminal. */
  command: string | null;
  store?: ReplaceableStore;
  /** What starting the store again loses. */
  loss?: string;
}

export type StorageProblemKind = Exclude<StorageReason, 'application_id_mismatch'>;

type StorageReason = (typeof STORAGE_REASONS)[number];

/** The reasons for which the stores refuse to open as they stand. */
export const STORAGE_REASONS = [
  'store_missing',
  'store_corrupt',
  'schema_too_new',
  'schema_too_old',
  'migration_required',
  'migration_failed',
  'foreign_database',
  'application_id_mismatch',
] as const;

export const RESTORE_CHOICE: StorageChoice = Object.freeze({
  id: 'restore_backup',
  label: `Restore a backup into a new folder, check it, then switch to it while ${PRODUCT_NAME} is stopped. The current folder is kept.`,
  command: `${CLI_NAME} restore <backup file> --to <new folder>  then  ${CLI_NAME} restore activate <new folder>`,
});

const BEGIN_ANEW = byHand(
  `Without a backup, you can only begin anew: close ${PRODUCT_NAME}, move the data directory to another place, then start ${PRODUCT_NAME} again.`,
);

export function reinitChoice(store: ReplaceableStore): StorageChoice {
  const { file, reinitialiseConsequence } = STORE_INFO[store];
  return {
    id: 'reinitialise_store',
    label: `Start ${file} again, empty: ${reinitialiseConsequence}.`,
    command: `${CLI_NAME} store reinit ${store}`,
    store,
    loss: reinitialiseConsequence ?? '',
  };
}

export function reasonOf(error: unknown): string | null {
  const reason = error instanceof AppError ? error.details.reason : null;
  return typeof reason === 'string' ? reason : null;
}

export function isStorageStartupError(error: unknown): error is AppError {
  return STORAGE_REASONS.includes(reasonOf(error) as StorageReason);
}

/** The problem that a store's refusal tells of, or null for any other error. */
export function describeStorageProblem(error: unknown): StorageProblem | null {
  return isStorageStartupError(error)
    ? problemOf(error.details.reason as StorageReason, error.details)
    : null;
}

/** The problem that the service would meet, or null when the stores seem sound or nothing has been created yet. */
export function problemFromInspection({
  dataDir,
  established,
  isPutBack,
  stores: found,
}: Pick<StoreInspection, 'dataDir' | 'established' | 'isPutBack' | 'stores'>): StorageProblem | null {
  if (isPutBack) return null;
  // The service's own words tell of what is only out of reach.
  const stores = found.filter(({ isOutOfReach }) => !isOutOfReach);
  const missing = stores.flatMap(({ store, file, present, bytes }): MissingStore[] => {
    if (present && bytes !== 0) return [];
    return [{ store, file, state: present ? 'empty' : 'absent' }];
  });
  if (!established && missing[0]?.store === 'control') {
    if (missing.length === stores.length) return null;
    return problemOf('store_missing', { stores: missing.slice(0, 1) });
  }
  const tooNew = stores.find(
    ({ schemaVersion, supportedVersion }) => (schemaVersion ?? 0) > supportedVersion,
  );
  if (tooNew) return problemOf('schema_too_new', { ...tooNew, version: tooNew.schemaVersion });
  const foreign = stores.find(({ problems }) =>
    problems.some((problem) => /not created by this app|application_id/.test(problem)),
  );
  if (foreign) return problemOf('foreign_database', { ...foreign });
  if (established && missing.length > 0) return problemOf('store_missing', { stores: missing });
  const damaged = stores.find(
    ({ integrity, bytes }) => bytes !== 0 && (integrity === 'failed' || integrity === 'unreadable'),
  );
  if (!damaged) return null;
  const problem = problemOf('store_corrupt', { ...damaged });
  const wayBack = howToGoBack(dataDir, damaged.file);
  return wayBack ? { ...problem, choices: [byHand(wayBack), ...problem.choices] } : problem;
}

function problemOf(reason: StorageReason, details: ErrorDetails): StorageProblem {
  const store = Object.hasOwn(STORE_INFO, String(details.store)) ? (details.store as StoreKey) : null;
  const info = store && STORE_INFO[store];
  const file = typeof details.file === 'string' ? details.file : (info?.file ?? 'A database');
  const problem = (
    kind: StorageProblemKind,
    title: string,
    summary: string,
    ...choices: StorageChoice[]
  ) => ({
    kind,
    title,
    summary,
    nothingChanged: true as const,
    stores: store ? [store] : [],
    choices,
  });
  switch (reason) {
    case 'store_missing':
      return missingStores((details.stores as MissingStore[] | undefined) ?? []);
    case 'store_corrupt':
      return problem(
        reason,
        `${file} is damaged`,
        `${file} failed its integrity check, so it was not opened.${info ? ` It holds ${info.holds}.` : ''} Keep the damaged file; it may help with diagnosis. ${COPY_INTO_EMPTY}`,
        RESTORE_CHOICE,
      );
    case 'foreign_database':
    case 'application_id_mismatch':
      return problem(
        'foreign_database',
        'A database file is not one of ours',
        `A file where ${PRODUCT_NAME} keeps a database was not created by ${PRODUCT_NAME} (or belongs to a different store), so it was not opened or adopted.`,
        byHand(
          'Move that file out of the data directory if it is not yours to keep there, then start again.',
        ),
        RESTORE_CHOICE,
      );
    case 'schema_too_new':
      return problem(
        reason,
        'This data needs a newer version',
        `${file} was last opened by a newer version of ${PRODUCT_NAME}${versions(details)}. It was not opened or downgraded.`,
        {
          id: 'update_app',
          label: `Update ${PRODUCT_NAME} to the version that last opened this data, or newer.`,
          command: null,
        },
        RESTORE_CHOICE,
      );
    case 'schema_too_old':
      return problem(
        reason,
        `${file} is too old to upgrade`,
        `${file} is older than the oldest version this ${PRODUCT_NAME} can upgrade. It was not opened or changed.`,
        RESTORE_CHOICE,
      );
    case 'migration_required':
      return problem(
        reason,
        `${file} needs upgrading`,
        `${file} needs upgrading before it can be used, and it was opened in a way that does not upgrade. It was not changed.`,
        {
          ...byHand(
            `Start ${PRODUCT_NAME} normally (\`${CLI_NAME} serve\` or the app); it upgrades a copy safely.`,
          ),
          command: `${CLI_NAME} serve`,
        },
      );
    case 'migration_failed':
      return problem(
        reason,
        `Upgrading ${file} failed`,
        `Upgrading ${file} failed and was rolled back; the data is as it was before the upgrade.`,
        byHand(`Keep the data as it is and report the problem: it is most likely a ${PRODUCT_NAME} bug.`),
        RESTORE_CHOICE,
      );
  }
}

function missingStores(missing: MissingStore[]): StorageProblem {
  const state = ({ state }: MissingStore) => (state === 'empty' ? 'empty' : 'missing');
  const [only, ...others] = missing;
  const replaceable = missing.flatMap(({ store }) => (store === 'control' ? [] : [store]));
  return {
    kind: 'store_missing',
    title: only && others.length === 0 ? `${only.file} is ${state(only)}` : 'Databases are missing',
    summary: missing
      .map((entry) => {
        const found = entry.state === 'empty' ? 'is empty (it has no tables)' : 'is missing';
        return `${entry.file} ${found}. It holds ${STORE_INFO[entry.store].holds}.`;
      })
      .join(' '),
    nothingChanged: true,
    stores: missing.map(({ store }) => store),
    // Without the control database there is no workspace to start a store again in.
    choices: [
      ...(missing.length === Object.keys(STORE_INFO).length ? [BEGIN_ANEW] : []),
      RESTORE_CHOICE,
      ...(replaceable.length === missing.length ? replaceable.map(reinitChoice) : []),
    ],
  };
}

function byHand(label: string): StorageChoice {
  return { id: 'report_problem', label, command: null };
}

function versions({ version, supportedVersion }: ErrorDetails): string {
  if (typeof version !== 'number' || typeof supportedVersion !== 'number') return '';
  return ` (schema ${version}; this version reads up to ${supportedVersion})`;
}
