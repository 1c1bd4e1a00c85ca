import { BackupScheduleCard } from '../../../components/backup/backup-schedule-card.tsx';
import { BackupCard } from './backup-card.tsx';
import styles from './data-group.module.css';
import { LegacyImportCard } from './import/legacy-import-card.tsx';
import { TidyCard } from './tidy-card.tsx';

/** What protects the workspace's data, and what keeps it in order. */
export function DataGroup() {
  return (
    <>
      <BackupScheduleCard />
      <div className={styles.pair}>
        <BackupCard />
        <TidyCard />
      </div>
      <LegacyImportCard />
    </>
  );
}
