/*
 * Lists the backups to restore from as a table with one radio button per row. It holds no state:
 * the selected path comes in from the parent, and a click only reports another path through
 * onSelect. A file the owner picked joins the found ones as the first row.
 */
import type { FoundBackup } from '#bridge/records/recovery-status.ts';
import { formatBytes } from '#shared/format-bytes.ts';
import { formatTimestamp } from '../../../components/format/dates.ts';
import { nullText } from '../../../components/format/figures.ts';
import { Table } from '../../../components/pieces/table.tsx';
import styles from './recovery-screen.module.css';

interface BackupTableProps {
  backups: FoundBackup[];
  /** A file that the owner looked for */
  chosen: string | null;
  selected: string | null;
  onSelect: (path: string) => void;
}

/**
 * Size and date may be null because a chosen file is known by its path alone.
 */
type Backup = Pick<FoundBackup, 'path' | 'verified'> & { bytes: number | null; modifiedAt: string | null };

export function BackupTable({ backups, chosen, selected, onSelect }: BackupTableProps) {
  // The chosen path is taken out of the found ones, since the path is the row key and must not
  // appear twice. With /a chosen and /a and /b found, the rows are /a, without size or date, then
  // /b.
  const rows: Backup[] = [
    ...(chosen ? [{ path: chosen, bytes: null, modifiedAt: null, verified: false }] : []),
    ...backups.filter(({ path }) => path !== chosen),
  ];
  // Reached only when nothing was found and nothing was chosen.
  if (rows.length === 0) {
    return (
      <p className={styles.more}>
        No backup files were found next to the data directory or where earlier backups were saved.
      </p>
    );
  }
  return (
    <div className={styles.backups}>
      <Table
        label="Backups found"
        rows={rows}
        rowKey={({ path }) => path}
        columns={[
          {
            id: 'use',
            heading: 'Use',
            width: 48,
            // The radio is controlled: it shows as checked only once the parent passes the path
            // back as selected. With null selected, no row is checked.
            cell: ({ path }) => (
              <input
                type="radio"
                name="backup"
                aria-label={`Use ${path}`}
                checked={path === selected}
                onChange={() => onSelect(path)}
              />
            ),
          },
          {
            id: 'location',
            heading: 'Location',
            cell: ({ path }) => <span className={`mono ${styles.path}`}>{path}</span>,
          },
          {
            id: 'date',
            heading: 'Date',
            width: 200,
            cell: ({ modifiedAt }) => formatTimestamp(modifiedAt),
          },
          {
            id: 'size',
            heading: 'Size',
            figure: true,
            width: 88,
            cell: ({ bytes }) => nullText(bytes, formatBytes),
          },
          {
            id: 'checked',
            heading: 'Checked',
            width: 168,
            // A yes speaks of the moment the backup was made, not of the file as it is now. A
            // chosen file enters with verified false, so it reads as not checked.
            cell: ({ verified }) =>
              verified ? 'Yes, when it was made' : <span className="muted">Not checked</span>,
          },
        ]}
      />
    </div>
  );
}
