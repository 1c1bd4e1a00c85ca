/*
 * Shows the state of each database on the recovery screen, so that the owner can see which one is
 * at fault. It only displays what the recovery status reports: integrity, schema version, size and
 * last change. Nothing here can be acted on.
 */
import type { StoreHealth } from '#bridge/records/recovery-status.ts';
import { formatBytes } from '#shared/format-bytes.ts';
import { formatTimestamp } from '../../../components/format/dates.ts';
import { nullText, UNKNOWN } from '../../../components/format/figures.ts';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { Table } from '../../../components/pieces/table.tsx';
import styles from './recovery-screen.module.css';

/**
 * The keys must cover the integrity values of StoreHealth, because the badge looks its label up
 * here without a fallback.
 */
const INTEGRITY_TEXT = {
  ok: 'OK',
  failed: 'Damaged',
  unreadable: 'Cannot be read',
  absent: 'Missing',
} as const;

/**
 * Rows are keyed by store and not by file, so a store may appear only once in the list.
 */
export function DatabaseTable({ stores }: { stores: StoreHealth[] }) {
  return (
    <Section title="Databases">
      <Table
        label="Databases"
        rows={stores}
        rowKey={({ store }) => store}
        columns={[
          {
            id: 'file',
            heading: 'File',
            cell: ({ file }) => <span className={`mono ${styles.path}`}>{file}</span>,
          },
          {
            id: 'state',
            heading: 'State',
            width: 136,
            // There are just two tones: whatever isn't 'ok' counts as a failure, a missing file
            // included. The label tells the cases apart.
            cell: ({ integrity }) => (
              <StatusBadge tone={integrity === 'ok' ? 'pass' : 'fail'} label={INTEGRITY_TEXT[integrity]} />
            ),
          },
          {
            id: 'schema',
            heading: 'Schema',
            width: 144,
            // Both versions are shown so that a database newer than the app stands out: version 9
            // where 7 is supported reads "9 (reads up to 7)". The test is for null alone, so
            // version 0 is still printed as a number.
            cell: ({ schemaVersion, supportedVersion }) =>
              schemaVersion === null ? UNKNOWN : `${schemaVersion} (reads up to ${supportedVersion})`,
          },
          {
            id: 'size',
            heading: 'Size',
            figure: true,
            width: 88,
            cell: ({ bytes }) => nullText(bytes, formatBytes),
          },
          {
            id: 'modified',
            heading: 'Last modified',
            width: 200,
            cell: ({ modifiedAt }) => formatTimestamp(modifiedAt),
          },
        ]}
      />
    </Section>
  );
}
