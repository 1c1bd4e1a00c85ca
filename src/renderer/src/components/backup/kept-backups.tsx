/*
 * Shows the backups as a list that folds away under a summary with their count. An entry gives the
 * file name, the time of creation and the size, which reads "— KiB" when the byte count is null,
 * and adds a note if the file isn't present.
 */
import type { BackupScheduleStatus } from '#shared/daemon-registry/backup-schedule.ts';
import { formatTimestamp } from '../format/dates.ts';
import { nullText, plural } from '../format/figures.ts';
import { Disclosure } from '../pieces/disclosure.tsx';
import styles from './backup-schedule-card.module.css';
import { formatKib } from './format-kib.ts';

/** The nightly backups that the service still has on its list. */
export function KeptBackups({ files }: Pick<BackupScheduleStatus, 'files'>) {
  return (
    <Disclosure summary={`${plural(files.length, 'nightly backup')} kept`}>
      <ul className={styles.files}>
        {files.map(({ fileName, createdAt, bytes, present }) => (
          <li key={fileName}>
            <span className="mono">{fileName}</span> · {formatTimestamp(createdAt)} ·{' '}
            {nullText(bytes, formatKib)} KiB
            {!present && ' · missing from the folder'}
          </li>
        ))}
      </ul>
    </Disclosure>
  );
}
