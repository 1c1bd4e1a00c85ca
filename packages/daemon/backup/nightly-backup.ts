import { existsSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { saveBackupFolder } from '#engine/backup/find-backups.ts';
import { forgetBackup } from '#engine/storage/control/backup-verifications.ts';
import { hasClockJumped, knownClockError } from '#engine/storage/control/noted-time.ts';
import { getConfig } from '#engine/storage/control/service-config.ts';
import { STORAGE_REINITIALISED_CONFIG_PREFIX } from '#engine/storage/generations/reinitialise-missing-store.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { BACKUP_FILE_EXTENSION } from '#shared/backup-schedule.ts';
import type { NightlyRun } from '#shared/daemon-registry/backup-schedule.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { latestMoment } from '#shared/time-of-day.ts';
import type { DueJob } from '../jobs/due-task.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { everyMinutes } from '../jobs/schedules.ts';
import type { Stored } from '../service-context.ts';
import { alone } from './alone.ts';
import { backUp } from './backup-jobs.ts';
import { findShortDrive } from './backup-room.ts';
import {
  FOLDER_GONE,
  type NightlyFile,
  nightlyRecord,
  savedPassphrase,
  saveNightlyRecord,
  scheduleSettings,
} from './backup-schedule.ts';

const isTimeToAskKeyring = everyMinutes(30);

/**
 * Once for each night, also when the computer slept through the hour, or when the folder's drive is connected or the
 * keyring opened only later.
 */
export const nightlyBackup: DueJob = {
  name: 'nightly_backup',
  goesOnInDoubt: true,
  goesOnByWrongClock: true,
  isDue(lastStart, service) {
    const settings = scheduleSettings(service);
    if (!settings.enabled || settings.folder === null) return false;
    const { lastRun, since, waitsForKeyring } = nightlyRecord(service);
    if (waitsForKeyring && isTimeToAskKeyring(lastStart)) return existsSync(settings.folder);
    const done = [lastRun?.scheduledFor, since]
      .map((time) => Date.parse(time ?? '1970-01-01'))
      // One in the future is of a clock that has been set right since.
      .filter((time) => time <= rightTime(service).getTime());
    return Math.max(0, ...done) < lastNight(service).getTime() && existsSync(settings.folder);
  },
  start(service) {
    const scheduledFor = isoUtcNow(lastNight(service));
    service.jobs.start('backup_nightly', { payload: { scheduledFor }, actor: 'scheduler' });
  },
};

function lastNight({ stores }: Stored): Date {
  const { time, timeZone } = scheduleSettings({ stores });
  return latestMoment(time, timeZone, rightTime({ stores }));
}

/** By a clock that is known to be wrong, a night would have two backups, and each more takes an older night's place. */
function rightTime({ stores }: Stored): Date {
  return new Date(Date.now() - (knownClockError(stores.control) ?? 0));
}

export async function runNightlyBackup(
  { scheduledFor }: { scheduledFor: string },
  helpers: JobHelpers,
): Promise<NightlyRun> {
  const { service } = helpers;
  const { control } = service.stores;
  const started = { scheduledFor, startedAt: isoUtcNow(), fileName: null, bytes: null, pruned: 0 };
  const end = (run: Pick<NightlyRun, 'outcome' | 'reason'> & Partial<NightlyRun>, files?: NightlyFile[]) => {
    const lastRun: NightlyRun = { ...started, finishedAt: isoUtcNow(), ...run };
    const record = nightlyRecord(service);
    const waitsForKeyring = passphrase === undefined;
    saveNightlyRecord(service, { ...record, lastRun, waitsForKeyring, files: files ?? record.files });
    return lastRun;
  };
  const { folder } = scheduleSettings(service);
  const passphrase = await savedPassphrase(service);
  if (folder === null || passphrase === null) {
    return end({
      outcome: 'skipped',
      reason: folder === null ? 'No folder is chosen.' : 'No passphrase is saved.',
    });
  }
  if (passphrase === undefined) {
    return end({ outcome: 'failed', reason: 'The keyring could not be read.' });
  }
  if (!existsSync(folder)) return end({ outcome: 'failed', reason: FOLDER_GONE });
  // A restored data folder doesn't have it yet.
  saveBackupFolder(service.stores.layout.root, folder);
  const fileName = freeFileName(folder);
  try {
    const archivePath = join(folder, fileName);
    const { archiveBytes: bytes, warnings } = await alone(() => backUp(archivePath, passphrase, helpers));
    const file = { fileName, folder, createdAt: isoUtcNow(), bytes };
    const files = [file, ...nightlyRecord(service).files];
    // By a clock that may be wrong, one night can come again and again.
    const isNightUnsure = hasClockJumped(control) && knownClockError(control) === null;
    const keep = isNightUnsure ? files.length : scheduleSettings(service).keep;
    const { kept, deleted } = prune(files, keep, lastOfLostData(files, service));
    for (const path of deleted) forgetBackup(control, path);
    // Evidence that is missing goes for good with the last older backup that has it.
    const reason = warnings.join(' ') || null;
    const shortDrive = findShortDrive(service.stores, file);
    saveNightlyRecord(service, { ...nightlyRecord(service), shortDrive });
    return end({ outcome: 'ok', reason, fileName, bytes, pruned: deleted.length }, kept);
  } catch (error) {
    // The next start of the service makes up for a night that its end cut short.
    if (helpers.signal.reason?.details.reason === 'service_stops') throw error;
    const run = end({ outcome: 'failed', reason: plainErrorMessage(error) });
    helpers.signal.throwIfAborted();
    return run;
  }
}

/**
 * By this workspace's own records: another computer may keep its backups in the same folder. What can't be deleted now is
 * tried again after the next backup.
 */
function prune(
  files: NightlyFile[],
  keep: number,
  irreplaceable: ReadonlySet<NightlyFile | undefined>,
): { kept: NightlyFile[]; deleted: string[] } {
  const kept = files.slice(0, keep);
  const deleted: string[] = [];
  for (const old of files.slice(keep)) {
    const path = join(old.folder, old.fileName);
    try {
      // One of another size has taken its place since.
      if (statSync(path, { throwIfNoEntry: false })?.size !== old.bytes) continue;
      if (irreplaceable.has(old)) kept.push(old);
      else {
        rmSync(path);
        deleted.push(path);
      }
    } catch {
      kept.push(old);
    }
  }
  return { kept, deleted };
}

/** For each database that was lost and started again empty, the newest backup that may still hold what was in it. */
function lastOfLostData(files: NightlyFile[], { stores }: Stored): Set<NightlyFile | undefined> {
  const lost = (['dfs', 'gsc', 'workspace'] as const).map(
    (store) => safeJsonObject(getConfig(stores.control, STORAGE_REINITIALISED_CONFIG_PREFIX + store)).at,
  );
  return new Set(lost.map((at) => files.find(({ createdAt }) => typeof at === 'string' && createdAt < at)));
}

/** "drumel-nightly-20261208T140530Z", or a second later: another computer may have begun at the same time. */
function freeFileName(folder: string): string {
  for (let time = Date.now(); ; time += 1000) {
    const stamp = new Date(time).toISOString().replace(/\.\d+/, '').replace(/[-:]/g, '');
    const fileName = `drumel-nightly-${stamp}${BACKUP_FILE_EXTENSION}`;
    if (!existsSync(join(folder, fileName))) return fileName;
  }
}
