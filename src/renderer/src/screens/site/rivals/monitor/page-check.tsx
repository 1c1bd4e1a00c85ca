import { FileText } from 'lucide-react';
import type { CompetitorPage, CompetitorSnapshot } from '#shared/competitors/competitor-history.ts';
import type { RivalPage } from '#shared/competitors/rival-monitor.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { Disclosure } from '../../../../components/pieces/disclosure.tsx';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { hasFailed, observedValue, type PageField } from '../pages/page-rules.ts';
import { Stamp } from '../stamp.tsx';
import styles from './evidence.module.css';
import { fields, pageLabel } from './monitor-rules.ts';
import { Pair } from './pair.tsx';

interface PageCheckProps {
  row: RivalPage;
  /** Null while nobody knows which page it is. */
  page: CompetitorPage | null;
  timeZone: string;
}

export function PageCheck({ row, page, timeZone }: PageCheckProps) {
  const { state, previousAt, currentAt, lastStatus, lastCheckedAt } = row;
  const isLatestFailed = hasFailed(lastStatus);
  const isChanged = state === 'changed' || state === 'review';
  return (
    <Pair
      earlier={wordsOf(page?.before)}
      latest={currentAt === null ? 'Unavailable' : wordsOf(page?.after)}
      previousAt={previousAt}
      currentAt={currentAt}
      timeZone={timeZone}
      isChanged={isChanged}
      hasUnknown={previousAt === null || currentAt === null}
    >
      <p>
        <FileText />
        <b>Page {row.row}</b>
        {page && (
          <bdi className="muted clip">
            {page.path}
            {page.variant !== null && ` · Variant ${page.variant}`}
          </bdi>
        )}
      </p>
      <p className={styles.change}>{pageLabel(row)}</p>
      {isLatestFailed && (
        <p className={`${styles.note} ${styles.failed}`}>
          <span>
            Latest attempt failed{lastStatus > 0 && ` · HTTP ${lastStatus}`} ·{' '}
            <Stamp at={lastCheckedAt} timeZone={timeZone} />
            {currentAt !== null && '. Comparison uses successful visits.'}
          </span>
        </p>
      )}
      {state === 'review' && (
        <p className={styles.note}>
          Only the HTML fingerprint changed. Check whether visitors see a difference.
        </p>
      )}
      {page && page.failedChecks > 0 && !isLatestFailed && (
        <p className={styles.note}>
          {plural(page.failedChecks, 'failed visit')} before the latest successful check.
        </p>
      )}
      {page && row.fields.length > 0 && <PageValues row={row} page={page} />}
    </Pair>
  );
}

function PageValues({ row, page }: { row: RivalPage; page: CompetitorPage }) {
  return (
    <Disclosure
      className={`${styles.details} small`}
      summary={
        <>
          Compare page details<span className="unseen"> for page {row.row}</span>
        </>
      }
    >
      <dl>
        {row.fields.map((field) => (
          <div key={field}>
            <dt>{fields[field]}</dt>
            <dd>
              <span className="unseen">Earlier </span>
              <Value snapshot={page.before} field={field} />
            </dd>
            <dd>
              <span className="unseen">Latest </span>
              <Value snapshot={page.after} field={field} />
            </dd>
          </div>
        ))}
      </dl>
      {page.canonicalQueryChanged && <p>Hidden parameters in the canonical URL changed.</p>}
    </Disclosure>
  );
}

function Value({ snapshot, field }: { snapshot: CompetitorSnapshot | null; field: PageField }) {
  const value = snapshot && observedValue(snapshot, field);
  if (typeof value === 'number') return formatInt(value);
  return value ? <bdi>{value}</bdi> : <NullValue reason="No value recorded" />;
}

function wordsOf(snapshot: CompetitorSnapshot | null | undefined): string {
  const count = snapshot?.wordCount ?? null;
  return count === null ? 'Checked' : plural(count, 'word');
}
