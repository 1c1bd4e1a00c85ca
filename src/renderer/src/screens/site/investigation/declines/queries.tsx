import type { PairedQuery } from '#shared/search/investigation.ts';
import type { SearchMovement } from '#shared/search/search-changes.ts';
import { wholeOf } from '#shared/search/whose-figures.ts';
import { formatInt, formatPosition, plural } from '../../../../components/format/figures.ts';
import { propertyPageLabel } from '../../../../components/format/pages.ts';
import { Choice } from '../../../../components/pieces/choice.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { type Column, Table } from '../../../../components/pieces/table.tsx';
import { tip } from '../../../../components/pieces/tip.ts';
import { type Compared, complete, type DeclinedPage, signed } from '../report-words.ts';
import { CoverageNote } from './coverage-note.tsx';
import styles from './declines.module.css';

type Row = SearchMovement & Partial<Pick<PairedQuery, 'competing'>>;

interface QueriesProps {
  id: string;
  report: Compared;
  /** None for the whole site */
  page: DeclinedPage | undefined;
  /** Null while there is no page to choose. */
  onSiteWide: ((isSiteWide: boolean) => void) | null;
}

/** The searches behind the loss, of one page or of the whole site. */
export function Queries({ id, report, page, onSiteWide }: QueriesProps) {
  const { days, property } = report;
  const rows: readonly Row[] = page ? page.queries : report.queries;
  const coverage = page ? report.pairCoverage : report.queryCoverage;
  const isComplete = complete(coverage, days);
  return (
    <Section
      id={id}
      title="Lost clicks by query"
      aria-label="Search query evidence"
      actions={
        onSiteWide && (
          <Choice
            label="Show queries for"
            options={[
              { value: 'page', label: 'This page' },
              { value: 'site', label: wholeOf(report) },
            ]}
            value={page ? 'page' : 'site'}
            onChange={(scope) => onSiteWide(scope === 'site')}
            data-offline-ok=""
          />
        )
      }
    >
      <CoverageNote coverage={coverage} days={days} />
      <p className={styles.address} aria-live="polite">
        {page?.key}
      </p>
      {rows.length > 0 ? (
        <Table
          label={page ? 'Clicks for the selected page by query' : 'Site clicks by query'}
          columns={columnsOf(property)}
          rows={rows}
          rowKey={({ key }) => key}
          complete={isComplete}
        />
      ) : (
        <p className={styles.none}>
          {isComplete
            ? 'No reported queries lost clicks across both periods.'
            : 'A full comparison needs complete query reports for both periods.'}
        </p>
      )}
      {rows.some(({ competing = [] }) => competing.length > 0) && (
        <p className={`${styles.overlap} small muted`}>
          Indented URLs also ranked in the latest period. Overlap alone does not prove competition.
        </p>
      )}
    </Section>
  );
}

function columnsOf(property: string | null): Column<Row>[] {
  return [
    {
      id: 'search',
      heading: 'Search',
      cell: ({ key, competing = [] }) => (
        <span className={styles.search}>
          {key}
          {competing.map(({ url, clicks, position }) => (
            <span key={url} {...tip(url)}>
              <span className="unseen">Also ranked · </span>
              {propertyPageLabel(url, property)} · {plural(clicks, 'click')}
              {position !== null && ` · Position ${formatPosition(position)}`}
            </span>
          ))}
        </span>
      ),
    },
    {
      id: 'previous',
      heading: 'Previous',
      width: 92,
      figure: true,
      cell: ({ previous }) => formatInt(previous.clicks),
    },
    {
      id: 'latest',
      heading: 'Latest',
      width: 92,
      figure: true,
      cell: ({ current }) => formatInt(current.clicks),
    },
    {
      id: 'change',
      heading: 'Change',
      width: 88,
      figure: true,
      cell: ({ clicksChange }) => <span className="down">{signed(clicksChange)}</span>,
    },
  ];
}
