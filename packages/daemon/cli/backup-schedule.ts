import { resolve } from 'node:path';
import { BACKUP_KEEP_RANGE, BACKUP_STALE_DAYS_RANGE } from '#shared/backup-schedule.ts';
import type { BackupScheduleStatus } from '#shared/daemon-registry/backup-schedule.ts';
import { plural } from '#shared/plain-number.ts';
import { command, type OptionValues, UsageError, wholeNumber } from './command.ts';
import { localTime } from './local-time.ts';
import { printAnswer } from './print-answer.ts';
import { readNewPassphrase } from './read-passphrase.ts';
import { jsonOption, targetOf, withService, workspaceOptions } from './workspace-options.ts';

const settings = {
  on: { type: 'boolean', help: 'Back up every night' },
  off: { type: 'boolean', help: 'No longer back up every night' },
  folder: { type: 'string', value: 'folder', help: 'Where the backups go' },
  time: { type: 'string', value: 'time', help: 'When, such as 02:00' },
  keep: { type: 'string', value: 'number', help: 'How many to keep' },
  'warn-after': { type: 'string', value: 'days', help: 'How old the newest may be before the Inbox warns' },
  passphrase: { type: 'boolean', help: 'Ask for a new passphrase, and keep it in the keyring' },
} as const;

export default command({
  options: { ...settings, ...jsonOption, ...workspaceOptions },
  async run(values) {
    const changes = changesOf(values);
    const passphrase = values.passphrase ? { passphrase: await readNewPassphrase() } : {};
    const input = { ...changes, ...passphrase };
    const status = await withService(targetOf(values), (client) =>
      Object.keys(input).length > 0
        ? client.call('backup.saveSchedule', input)
        : client.call('backup.schedule'),
    );
    printAnswer(status, values, inWords);
  },
});

function changesOf({ on, off, folder, time, ...values }: OptionValues<typeof settings>) {
  if (on && off) throw new UsageError('--on and --off exclude each other.');
  const { min, max } = BACKUP_KEEP_RANGE;
  const keep = wholeNumber('keep', values.keep, [min, max]);
  const days = [BACKUP_STALE_DAYS_RANGE.min, BACKUP_STALE_DAYS_RANGE.max] as [number, number];
  const staleAfterDays = wholeNumber('warn-after', values['warn-after'], days);
  return {
    ...((on || off) && { enabled: on === true }),
    ...(folder && { folder: resolve(folder) }),
    ...(time && { time }),
    ...(keep && { keep }),
    ...(staleAfterDays && { staleAfterDays }),
  };
}

function inWords(status: BackupScheduleStatus): string {
  const { enabled, folder, time, timeZone, keep } = status.settings;
  const { blockedReason, nextRunAt, newestVerifiedAt, hasPassphrase } = status;
  const isOn = enabled ? `Every night at ${time} (${timeZone}).` : 'The nightly backup is off.';
  return [
    isOn,
    `Folder: ${folder ?? 'none'}, where ${plural(keep, 'backup')} ${keep === 1 ? 'is' : 'are'} kept.`,
    `Passphrase: ${hasPassphrase ? 'saved in the keyring' : 'none'}.`,
    `Newest backup that passed its check: ${newestVerifiedAt ? localTime(newestVerifiedAt) : 'none'}.`,
    ...(enabled && blockedReason ? [`It can't run: ${blockedReason}`] : []),
    ...(nextRunAt ? [`Next: ${localTime(nextRunAt)}.`] : []),
  ].join('\n');
}
