import { NullValue } from '../../../components/pieces/null-value.tsx';
import type { BackupCheck } from '../../../jobs/read-backup-check.ts';
import styles from './data-group.module.css';

/** What a check of a backup found. */
export function CheckResult({ valid, blobCountVerified, dbIntegrity, warnings }: BackupCheck) {
  const stores = Object.entries(dbIntegrity).map(([store, isWhole]) => `${store}:${isWhole ? 'ok' : 'FAIL'}`);
  return (
    <div className={styles.result}>
      <p className="num">
        Valid: <b>{valid ? 'YES' : 'NO'}</b> · Blobs verified:{' '}
        {blobCountVerified ?? <NullValue reason="Blob count not reported" />} · DB checks:{' '}
        {stores.join(', ') || <NullValue reason="No database checks reported" />}
      </p>
      {warnings.map((warning) => (
        <p key={warning} className="caution">
          {warning}
        </p>
      ))}
    </div>
  );
}
