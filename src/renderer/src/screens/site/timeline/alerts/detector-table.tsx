/*
 * Shows the detectors as a table, one row each, keyed by the detector's own name. The columns are
 * fixed outside the component, so the same array serves every render, and the status cell leaves
 * its wording and tone to the shared alert words.
 */
import type { DetectorStatus } from '#shared/daemon-registry/outputs/alerts.ts';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { type Column, Table } from '../../../../components/pieces/table.tsx';
import { Age } from '../../../../components/site/age.tsx';
import { detectorBadge, detectorTone } from './alert-words.ts';
import styles from './site-alerts.module.css';

const COLUMNS: Column<DetectorStatus>[] = [
  { id: 'check', heading: 'Check', width: 184, cell: ({ label }) => label },
  {
    id: 'status',
    heading: 'Status',
    width: 128,
    // Both calls get the whole row, because the number of open alerts can override the status.
    cell: (detector) => <StatusBadge tone={detectorTone(detector)} label={detectorBadge(detector)} />,
  },
  { id: 'text', heading: 'What it said', cell: ({ text }) => <span className="muted">{text}</span> },
  {
    id: 'ran',
    heading: 'Last run',
    width: 136,
    figure: true,
    // The text for a missing time names the check, so that it makes sense apart from its row.
    cell: ({ ranAt, label }) => <Age at={ranAt} unknown={`${label}: not run yet`} />,
  },
];

/** What looks for alerts, and how its last look went. */
export function DetectorTable({ detectors }: { detectors: DetectorStatus[] }) {
  return (
    <div className={styles.detectors}>
      <Table label="Detector status" columns={COLUMNS} rows={detectors} rowKey={({ detector }) => detector} />
    </div>
  );
}
