import { SquarePen, TriangleAlert } from 'lucide-react';
import type { CompetitorPage, CompetitorSnapshot } from '#shared/competitors/competitor-history.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { type Column, Table } from '../../../../components/pieces/table.tsx';
import { Stamp } from '../stamp.tsx';
import styles from './checks.module.css';
import { editedSpan, hasFailed, labels, observedValue, type PageField } from './page-rules.ts';

interface ChecksProps {
  page: CompetitorPage;
  timeZone: string;
}

const NOTES: { [State in CompetitorPage['state']]?: string } = {
  review: 'Only the HTML fingerprint changed. A template update can change it without a visible edit.',
  baseline: 'One successful check. The next successful visit will give us a comparison.',
  unavailable: 'No successful check of this page yet.',
};

/** What the last two visits that worked found on a rival's page. */
export function Checks({ page, timeZone }: ChecksProps) {
  const { before, after, state, failedChecks, lastStatus } = page;
  const isLatestFailed = hasFailed(lastStatus);
  return (
    <>
      {failedChecks > 0 && (
        <p className={styles.failed}>
          <TriangleAlert />
          <span>
            {plural(failedChecks, 'failed check')}
            {isLatestFailed ? (
              <>
                {' · Last attempt'}
                {lastStatus > 0 && ` · HTTP ${lastStatus}`}
                {' · '}
                <Stamp at={page.lastCheckedAt} timeZone={timeZone} />
              </>
            ) : before ? (
              ' between successful visits'
            ) : (
              ' before the first successful visit'
            )}
          </span>
        </p>
      )}
      {NOTES[state] && <p className="muted">{NOTES[state]}</p>}
      {after && (
        <div
          className={styles.checks}
          data-compared={before ? '' : undefined}
          data-gap={before && failedChecks > 0 && !isLatestFailed ? '' : undefined}
        >
          <Table
            label="Saved page checks"
            density="tall"
            columns={columnsOf(page, before, after, timeZone)}
            rows={Object.keys(labels) as PageField[]}
            rowKey={(field) => field}
            rowProps={(field) => (page.fields.includes(field) ? { className: styles.changed } : {})}
          />
        </div>
      )}
    </>
  );
}

function columnsOf(
  page: CompetitorPage,
  before: CompetitorSnapshot | null,
  after: CompetitorSnapshot,
  timeZone: string,
): Column<PageField>[] {
  const isChanged = (field: PageField) => page.fields.includes(field);
  const heading = (text: string, { observedAt }: CompetitorSnapshot) => (
    <span className={styles.visit}>
      {text}
      <Stamp at={observedAt} timeZone={timeZone} />
    </span>
  );
  const field: Column<PageField> = {
    id: 'field',
    heading: 'Field',
    width: 104,
    cell: (row) => (
      <span className={styles.field}>
        {labels[row]}
        {isChanged(row) && (
          <>
            <SquarePen />
            <span className="unseen"> changed</span>
          </>
        )}
      </span>
    ),
  };
  const latest: Column<PageField> = {
    id: 'latest',
    heading: heading(hasFailed(page.lastStatus) ? 'Last successful check' : 'Latest check', after),
    cell: (row) => (
      <>
        <Value snapshot={after} prior={isChanged(row) ? before : null} field={row} />
        {row === 'canonical' && page.canonicalQueryChanged && (
          <p>
            <mark className={styles.edited}>Hidden URL parameters changed</mark>
          </p>
        )}
      </>
    ),
  };
  if (!before) return [field, latest];
  const previous: Column<PageField> = {
    id: 'previous',
    heading: heading('Previous check', before),
    cell: (row) => <Value snapshot={before} prior={null} field={row} />,
  };
  return [field, previous, latest];
}

interface ValueProps {
  snapshot: CompetitorSnapshot;
  /** What it is compared with */
  prior: CompetitorSnapshot | null;
  field: PageField;
}

function Value({ snapshot, prior, field }: ValueProps) {
  const value = observedValue(snapshot, field);
  const was = prior && observedValue(prior, field);
  if (typeof value === 'number') {
    const change = typeof was === 'number' ? value - was : 0;
    return (
      <>
        {formatInt(value)}
        {change !== 0 && (
          <>
            {' '}
            <mark className={styles.edited}>
              {change > 0 ? '+' : '−'}
              {formatInt(Math.abs(change))}
            </mark>
          </>
        )}
      </>
    );
  }
  if (!value) {
    const reason = field === 'wordCount' ? 'No word count recorded' : 'None recorded';
    return <NullValue reason={reason} label={reason} />;
  }
  const isCompared = typeof was === 'string' && was !== '' && field !== 'canonical';
  return <bdi>{isCompared ? <LatestText before={was} after={value} /> : value}</bdi>;
}

function LatestText({ before, after }: { before: string; after: string }) {
  const [start, edited, end] = editedSpan(before, after);
  return (
    <>
      {start}
      {edited && <mark className={styles.edited}>{edited}</mark>}
      {end}
    </>
  );
}
