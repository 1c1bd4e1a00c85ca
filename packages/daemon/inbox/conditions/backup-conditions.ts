import { dirname, join } from 'node:path';
import { withOwnCommand } from '#engine/install/own-command.ts';
import { knownClockError } from '#engine/storage/control/noted-time.ts';
import { copiesOfReplaced } from '#engine/storage/copies-of-replaced.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { CLI_NAME, PRODUCT_NAME } from '#shared/brand.ts';
import { formatBytes } from '#shared/format-bytes.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { plainDate, plainDateTime } from '#shared/plain-date.ts';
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
  return [...staleBackup({ stores }, sites), ...shortOfRoom({ stores }), ...replacedDatabases({ stores })];
}

/** A workspace is given as long to get its first backup as later ones may be old. */
function staleBackup({ stores }: Stored, sites: ReadonlyMap<string, SiteRow>): Condition[] {
  // By a wrong clock nobody can say how old one is.
  if (knownClockError(stores.control) !== null) return [];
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

/** What another program replaced is gone from the window, and only the owner knows whether it is missed. */
function replacedDatabases({ stores }: Stored): Condition[] {
  const { layout, activeWorkspaceDbPath } = stores;
  return copiesOfReplaced(layout.root).map(({ path, database, until }) => {
    const folder = dirname(join(layout.root, path));
    const isInUse = [layout.root, dirname(activeWorkspaceDbPath)].includes(folder);
    const howToGoBack = isInUse
      ? `To go back to it, close ${PRODUCT_NAME}, run \`${CLI_NAME} stop\`, move ${database} out of that folder and give the copy its name.`
      : `${PRODUCT_NAME} has been updated since and can no longer go back to it.`;
    return condition(null, {
      id: `replaced:${path}`,
      kind: 'backup_stale',
      severity: 'medium',
      title: `Another program replaced ${database}`,
      detail: `What was saved until ${plainDateTime(until, { timeZone: workspaceTimeZone() })} is kept in the data folder, as ${path}. ${withOwnCommand(howToGoBack)} If nothing is missing, the copy may be deleted. Keep the data folder out of folders that are synchronised, or it may happen again.`,
      focus: inboxFocus.backup,
    });
  });
}
