/*
 * Builds the table that shows how each metric of a release was tested. MetricTests relabels the
 * rows whose metric a blocker has taken back, then hands all rows to Table, where COLUMNS turns
 * one test into its cells. Text that a formatter can't supply comes back as null, and ValueOrNull
 * shows the reason in its place.
 */
import type { ReadBackBlocker, ReadBackMetricTest } from '#bridge/records/release-card.ts';
import { ownEntry } from '#shared/own-entry.ts';
import {
  formatPValue,
  formatReadBackEffect,
  formatReadBackThreshold,
  formatReadBackValue,
  isTakenBack,
  type ReadBackMetricTest as ReadableTest,
  readBackMetricLabel,
  readBackTestLabel,
} from '#shared/releases/read-back-text.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { type Column, Table } from '../../../../components/pieces/table.tsx';
import styles from './metric-tests.module.css';

/**
 * Keyed by outcome code. The code taken_back is put on a row by MetricTests below, and a code
 * without an entry here is shown as it stands.
 */
export const OUTCOME_LABEL: Readonly<Record<string, string>> = {
  decisive: 'Passed',
  not_significant: 'Within normal variation',
  taken_back: 'May have other causes',
  effect_too_small: 'Change too small',
  insufficient_evidence: 'Not enough data',
  not_applicable: 'Not applicable',
};

const COLUMNS: readonly Column<ReadBackMetricTest>[] = [
  {
    id: 'metric',
    heading: 'Metric',
    width: 184,
    cell: ({ metric, test, role }) => (
      <>
        <span className="strong">{readBackMetricLabel(metric)}</span>
        <p className="small muted">
          {readBackTestLabel(test)} · {role}
        </p>
      </>
    ),
  },
  {
    id: 'before',
    heading: 'Before',
    width: 52,
    figure: true,
    cell: ({ metric, pre_value }) => (
      <ValueOrNull text={formatReadBackValue(metric, pre_value)} reason="No known days" />
    ),
  },
  {
    id: 'after',
    heading: 'After',
    width: 52,
    figure: true,
    cell: ({ metric, post_value }) => (
      <ValueOrNull text={formatReadBackValue(metric, post_value)} reason="No known days" />
    ),
  },
  {
    id: 'change',
    heading: 'Change',
    width: 88,
    figure: true,
    cell: (test) => <ValueOrNull text={formatReadBackEffect(test)} reason="Undefined from a zero baseline" />,
  },
  { id: 'needed', heading: 'Needed', width: 66, figure: true, cell: formatReadBackThreshold },
  {
    id: 'p',
    heading: 'p-value',
    width: 118,
    figure: true,
    // A missing p-value has to stay null through the &&, or the cell would read "null (≤ 0.05)"
    // instead of giving its reason.
    cell: ({ p_value, alpha }) => {
      const p = formatPValue(p_value);
      return <ValueOrNull text={p && `${p} (≤ ${alpha})`} reason="Not tested: not enough data" />;
    },
  },
  {
    id: 'result',
    heading: 'Result',
    width: 134,
    cell: ({ outcome }) => {
      // ownEntry may find no label, and the raw outcome then stands in. Only decisive gets a
      // badge; the rest are plain text.
      const label = ownEntry(OUTCOME_LABEL, outcome) ?? outcome;
      return outcome === 'decisive' ? <StatusBadge tone="pass" label={label} /> : label;
    },
  },
];

interface MetricTestsProps {
  tests: readonly ReadBackMetricTest[];
  /**
   * Rows are matched to this by identity, so it has to be one of the objects in tests, not an
   * equal copy.
   */
  decidedBy: ReadableTest | null;
  blockers: readonly ReadBackBlocker[];
}

export function MetricTests({ tests, decidedBy, blockers }: MetricTestsProps) {
  // Only the first blocker that counts as taken back is used, so one metric at most is relabelled,
  // in all of its tests. The rows are copied for this, which leaves the caller's data as it was.
  const takenBack = blockers.find(isTakenBack)?.metric;
  return (
    <div className={styles.tests}>
      <Table
        label="Each metric’s test"
        density="tall"
        columns={COLUMNS}
        rows={tests.map((test) => (test.metric === takenBack ? { ...test, outcome: 'taken_back' } : test))}
        rowKey={({ metric, test }) => `${metric} ${test}`}
        rowProps={(test) => ({ className: test === decidedBy ? styles.decides : undefined })}
      />
    </div>
  );
}

function ValueOrNull({ text, reason }: { text: string | null; reason: string }) {
  // Only null gives way to the reason; a text such as "0" is a value and stays.
  return text ?? <NullValue reason={reason} />;
}
