/*
 * Explains the nightly backup and warns about a lost passphrase above the card that holds the
 * schedule. The warning stands in the banner, and the card is given passphraseNote as false.
 */
import { PRODUCT_NAME } from '#shared/brand.ts';
import { BackupScheduleCard } from '../../../components/backup/backup-schedule-card.tsx';
import { Banner } from '../../../components/pieces/banner.tsx';
import styles from './steps.module.css';

/** What a backup is, and what becomes of one whose passphrase is lost. */
export function BackupStep() {
  // Takes no guide and no callback, so nothing here marks the step as done or moves on. That has
  // to come from outside this component.
  return (
    <div className={styles.body}>
      <p className="prose">
        A backup is one encrypted file, written every night to a folder you choose on your own device. Choose
        one that is copied somewhere else, such as a synced folder (Dropbox, OneDrive, iCloud Drive, Google
        Drive) or an external drive, so that a lost or broken computer does not take the backups with it.
      </p>
      <Banner tone="fail" role="note">
        <b className="strong">Keep the passphrase somewhere safe.</b> The backups can only be opened with it,
        and there is no way to recover a lost passphrase: not by {PRODUCT_NAME}, and not by anyone else.
      </Banner>
      <BackupScheduleCard passphraseNote={false} />
    </div>
  );
}
