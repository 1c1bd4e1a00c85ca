import { existsSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { saveBackupFolder } from '#engine/backup/find-backups.ts';
import { RESTORED_FROM_CONFIG_KEY } from '#engine/daemon/inspect-stores.ts';
import { listBackupVerifications } from '#engine/storage/control/backup-verifications.ts';
import type { ControlStore } from '#engine/storage/control/control-store.ts';
import { getConfig, setConfig } from '#engine/storage/control/service-config.ts';
import { createPrivateFolder } from '#engine/storage/private-folder.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { wholePath } from '#engine/storage/whole-path.ts';
import { BACKUP_KEEP_RANGE, BACKUP_STALE_DAYS_RANGE } from '#shared/backup-schedule.ts';
import type { BackupScheduleStatus, NightlyRun } from '#shared/daemon-registry/backup-schedule.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { DAY_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { fromNode } from '#shared/errors/system-error.ts';
import { validZone } from '#shared/plain-date.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { nextMoment } from '#shared/time-of-day.ts';
import { TIME_OF_DAY } from '#shared/time-of-day-pattern.ts';
import { deleteSecret, SECRETS, saveSecret } from '../secrets/workspace-secrets.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { workspaceTimeZone } from '../settings/workspace-time-zone.ts';
import { assertOutside } from './backup-path.ts';
import type { ShortDrive } from './backup-room.ts';
import { newPassphrase } from './passphrases.ts';

export type ScheduleSettings = BackupScheduleStatus['settings'];

const SETTINGS_KEY = 'backup.schedule';
const RUNS_KEY = 'backup.nightly';
export const FOLDER_GONE = 'The folder is not there. Is its drive connected?';

const DEFAULTS: Omit<ScheduleSettings, 'timeZone'> = {
  enabled: false,
  folder: null,
  time: '02:00',
  keep: 7,
  staleAfterDays: 7,
};

/** A backup that the schedule wrote, for as long as it is kept. */
export interface NightlyFile {
  fileName: string;
  folder: string;
  createdAt: string;
  bytes: number;
}

export interface NightlyRecord {
  /** When the schedule was last switched on or moved. Nights before that are none of its own. */
  since: string | null;
  lastRun: NightlyRun | null;
  /** The last run found the keyring closed, so its night still waits for a backup. */
  waitsForKeyring: boolean;
  files: NightlyFile[];
  /** Where the last backup left too little room for many more. */
  shortDrive?: ShortDrive | null;
}

type Service = Pick<ServiceContext, 'stores' | 'secrets' | 'events' | 'scheduler'>;

export function scheduleSettings({ stores }: Stored): ScheduleSettings {
  return { ...DEFAULTS, timeZone: workspaceTimeZone(), ...savedSettings(stores.control) };
}

function savedSettings(control: ControlStore): Partial<ScheduleSettings> {
  return safeJsonObject(getConfig(control, SETTINGS_KEY) ?? '{}');
}

export function nightlyRecord({ stores }: Stored): NightlyRecord {
  const saved = safeJsonObject(getConfig(stores.control, RUNS_KEY) ?? '{}') as Partial<NightlyRecord>;
  return { since: null, lastRun: null, waitsForKeyring: false, files: [], ...saved };
}

export function saveNightlyRecord({ stores }: Stored, record: NightlyRecord): void {
  setConfig(stores.control, RUNS_KEY, JSON.stringify(record));
}

export async function scheduleStatus(service: Service): Promise<BackupScheduleStatus> {
  const settings = scheduleSettings(service);
  const { lastRun, files } = nightlyRecord(service);
  const passphrase = await savedPassphrase(service);
  const blockedReason =
    whyBlocked(settings, passphrase) ?? service.scheduler.standstill?.reason.message ?? null;
  const newestVerifiedAt = newestVerifiedBackup(service);
  const nextRun = isoUtcNow(nextMoment(settings.time, settings.timeZone, new Date()));
  return {
    settings,
    hasPassphrase: typeof passphrase === 'string',
    blockedReason,
    nextRunAt: settings.enabled && blockedReason === null ? nextRun : null,
    lastRun,
    newestVerifiedAt,
    stale: isStale(settings, newestVerifiedAt),
    files: files.map(({ fileName, folder, createdAt, bytes }) => ({
      fileName,
      createdAt,
      bytes,
      present: existsSync(join(folder, fileName)),
    })),
  };
}

/** Only what is given changes. Clearing the passphrase wins over a new one. */
export async function saveSchedule(
  service: Service,
  { passphrase, clearPassphrase, ...changes }: DaemonInput<'backup.saveSchedule'>,
): Promise<BackupScheduleStatus> {
  const { control } = service.stores;
  const before = scheduleSettings(service);
  const settings = { ...before, ...changes };
  if (changes.time !== undefined && !TIME_OF_DAY.test(changes.time)) {
    throw invalid('The time of the backup is one such as 02:00.', 'time');
  }
  if (changes.timeZone !== undefined && !validZone(changes.timeZone)) {
    throw invalid('There is no such time zone.', 'timeZone');
  }
  assertWithin(settings.keep, BACKUP_KEEP_RANGE, 'keep', 'backups can be kept');
  assertWithin(settings.staleAfterDays, BACKUP_STALE_DAYS_RANGE, 'staleAfterDays', 'days can be set');
  // The one that holds may be on a drive that isn't connected now, and the form sends it with every change.
  if (changes.folder && changes.folder !== before.folder) {
    settings.folder = usableFolder(changes.folder, service.stores.layout.root);
  }
  if (clearPassphrase) await deleteSecret(service, SECRETS.backup);
  else if (passphrase) await saveSecret(service, SECRETS.backup, newPassphrase(passphrase));
  // Until one is chosen, the hour is told by this computer's clock, wherever it is taken.
  const timeZone = changes.timeZone ?? savedSettings(control).timeZone;
  setConfig(control, SETTINGS_KEY, JSON.stringify({ ...settings, timeZone }));
  const isNew = (['enabled', 'time', 'timeZone'] as const).some((name) => settings[name] !== before[name]);
  if (settings.enabled && isNew) {
    saveNightlyRecord(service, { ...nightlyRecord(service), since: isoUtcNow() });
  }
  saveBackupFolder(service.stores.layout.root, settings.folder);
  return scheduleStatus(service);
}

/** Undefined while the keyring can't be read. */
export async function savedPassphrase({
  secrets,
}: Pick<ServiceContext, 'secrets'>): Promise<string | null | undefined> {
  try {
    return await secrets.read(SECRETS.backup);
  } catch {
    return undefined;
  }
}

/**
 * A backup counts from when it was made, whether by hand or by night, unless a later check found it damaged. One from the
 * future was made while the clock was ahead, and nobody knows how old it is.
 */
export function newestVerifiedBackup({ stores }: Stored): string | null {
  // Newest first, so that the last word on a file is the one that counts.
  const lastWord = new Map<unknown, string>();
  const newest = listBackupVerifications(stores.control, { limit: 500 }).find(
    ({ kind, status, detail_json, verified_at }) =>
      lastWord.getOrInsert(safeJsonObject(detail_json).archivePath, status) === 'ok' &&
      kind === 'export' &&
      Date.parse(verified_at) <= Date.now(),
  );
  // A restored copy holds no record of the backup that it came from.
  const { backupCreatedAt } = safeJsonObject(getConfig(stores.control, RESTORED_FROM_CONFIG_KEY) ?? '{}');
  const times = [newest?.verified_at, backupCreatedAt].filter(
    (time) => typeof time === 'string' && Date.parse(time) <= Date.now(),
  ) as string[];
  return times.sort().at(-1) ?? null;
}

export function isStale({ staleAfterDays }: ScheduleSettings, newestVerifiedAt: string | null): boolean {
  return newestVerifiedAt === null || Date.now() - Date.parse(newestVerifiedAt) > staleAfterDays * DAY_MS;
}

/** Told also while the schedule is off, so that whoever is about to switch it on sees what is missing. */
function whyBlocked({ folder }: ScheduleSettings, passphrase: string | null | undefined): string | null {
  if (folder === null) return 'No folder is chosen.';
  if (passphrase === null) return 'No passphrase is saved.';
  if (passphrase === undefined) return 'The keyring cannot be read.';
  return existsSync(folder) ? null : FOLDER_GONE;
}

/** Tried by writing: rights alone don't tell whether a drive takes anything. */
function usableFolder(path: string, dataDir: string): string {
  const folder = wholePath(path, 'folder');
  assertOutside(folder, dataDir, 'folder');
  const probe = join(folder, `.drumel-${process.pid}`);
  try {
    createPrivateFolder(folder);
    writeFileSync(probe, '');
    statSync(probe);
    rmSync(probe);
  } catch (error) {
    throw invalid('Nothing can be written into that folder.', 'folder', fromNode(error)?.next);
  }
  return folder;
}

function assertWithin(
  value: number,
  { min, max }: { min: number; max: number },
  field: string,
  what: string,
): void {
  if (value < min || value > max) throw invalid(`${min} to ${max} ${what}.`, field);
}

function invalid(message: string, field: string, next?: string): AppError {
  return new AppError('invalid_input', message, { field }, next);
}
