/*
 * Explains the double rule with examples side by side: a complete total, a total with a day
 * missing, and a small table with trend lines. The figures and their day counts are fixed text,
 * and the complete flag alone decides how each figure is marked. The table takes two of the shared
 * sample sites and draws their days through the trend cell.
 */
import { Figure } from '#window/components/pieces/figure.tsx';
import { Columns } from '#window/components/pieces/section.tsx';
import { type Column, Table } from '#window/components/pieces/table.tsx';
import { SAMPLE_SITES, type SampleSite } from './sample-sites.ts';
import styles from './specimen.module.css';
import { Trend } from './trend.tsx';

const columns: Column<SampleSite>[] = [
  { id: 'site', heading: 'Site', cell: ({ name }) => name },
  {
    id: 'trend',
    heading: 'Daily trend',
    beside: 'to 6 Dec',
    width: 148,
    ruledOff: true,
    cell: ({ days }) => <Trend days={days} />,
  },
];

/**
 * The two rows are picked by position: index 1 has all 28 days and index 5 only 19, which is the
 * line that stops short. Reordering the sample sites would break the label's promise.
 */
export function DoubleRule() {
  return (
    <Columns className={styles.idea}>
      <div>
        <h2 className="title">The double rule</h2>
        <p className="muted">
          Bookkeepers rule a total off twice when the books are closed. Here the same sign means final: under
          a figure, below a finished list, and upright where the final days end.
        </p>
      </div>
      <div>
        <h3 className="small muted">A final total</h3>
        <Figure complete>10,355</Figure>
        <p className="small muted">28 of 28 days</p>
      </div>
      <div>
        <h3 className="small muted">A total with a day missing</h3>
        <Figure complete={false}>2,766</Figure>
        <p className="small muted">89 of 90 days</p>
      </div>
      <Table
        label="Lines that reach the last final day, and one that stops short"
        columns={columns}
        rows={[SAMPLE_SITES[1]!, SAMPLE_SITES[5]!]}
        rowKey={({ name }) => name}
        density="tight"
      />
    </Columns>
  );
}
