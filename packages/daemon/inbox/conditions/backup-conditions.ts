import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { formatBytes } from '#shared/format-bytes.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { plainDate } from '#shared/plain-date.ts';
import { plural } from '#shared/plain-number.ts';
import { isShort } from '../../backup/backup-room.ts';
import {
  isStale,
  newestVerifiedBackup,
  nightlyRecord,
  scheduleSettings,
} from '../../backup/backup-schedule.ts';
import { type Condition, condition } from '../../conditions/condition.ts';
import type { Stored } from '../../service-context.ts';
import { workspaceTimeZone } from '../../settings/workspace-time-zone.ts';

export function backupConditions({ stores }: Stored, sites: ReadonlyMap<string, SiteRow>): Condition[] {
  return [...staleBackup({ stores }, sites), ...shortOfRoom({ stores })];
}

/** A workspace is given as long to get its first backup as later ones may be old. */
function staleBackup({ stores }: Stored, sites: ReadonlyMap<string, SiteRow>): Condition[] {
  const settings = scheduleSettings({ stores });
  const newest = newestVerifiedBackup({ stores });
  const [firstSite] = [...sites.values()].map(({ created_at }) => created_at).sort();
  if (firstSite === undefined || !isStale(settings, newest ?? firstSite)) return [];
  const limit = plural(settings.staleAfterDays, 'day');
  return [
    condition(null, {
      id: 'backup-stale',
      kind: 'backup_stale',
      severity: 'medium',
      title: newest === null ? 'There is no backup of your data yet' : 'The newest backup is out of date',
      detail:
        newest === null
          ? 'If this computer is lost, everything collected is lost with it.'
          : `It was made on ${plainDate(newest, { timeZone: workspaceTimeZone() })}, longer ago than the ${limit} you allow.`,
      occurrence: newest,
      focus: inboxFocus.backup,
    }),
  ];
}

/** Told while the next backup still fits, and for as long as nobody has made room. */
function shortOfRoom({ stores }: Stored): Condition[] {
  const { shortDrive } = nightlyRecord({ stores });
  if (!scheduleSettings({ stores }).enabled || !shortDrive || !isShort(shortDrive)) return [];
  const { folder, neededBytes } = shortDrive;
  return [
    condition(null, {
      id: 'backup-room',
      kind: 'backup_stale',
      severity: 'medium',
      title: 'There will soon be no room for the nightly backup',
      detail: `It takes about ${formatBytes(neededBytes)} on the drive of ${folder}, and little more than that is free.`,
      focus: inboxFocus.backup,
    }),
  ];
}
