/*
 * Puts holidays and notes on the chart as SVG marks and repeats them in a table that only screen
 * readers meet. The marks are placed by the chart's scales, and days outside the domain are
 * dropped before a position is asked for. The table doesn't use the scales: it takes the window as
 * its first and last day and leaves the choice of rows to notesAndHolidayRows.
 */
import type { HolidayCoverage, TimelineHoliday } from '#shared/daemon-registry/holidays.ts';
import type { TimelineAnnotation } from '#shared/daemon-registry/timeline-annotations.ts';
import { formatCalendarDate } from '../format/dates.ts';
import { NullValue } from '../pieces/null-value.tsx';
import { type ChartScales, PLOT_HEIGHT, PLOT_TOP } from './chart-scales.ts';
import { holidayCoverageSentence } from './holiday-coverage-text.ts';
import styles from './marks.module.css';
import { groupNotesByDate, notesAndHolidayRows } from './timeline-notes.ts';

interface HolidayShadingProps {
  holidays: readonly TimelineHoliday[];
  scales: ChartScales;
}

export function HolidayShading({ holidays, scales }: HolidayShadingProps) {
  // Over a long range a day can be narrower than a pixel, so a band is never thinner than 2. It is
  // centred on its day: with a day width of 0.8 it runs from 1 left of the day's x to 1 right of
  // it.
  const width = Math.max(2, scales.dayWidth);
  // Keyed by place in the list, so that two holidays on one date can each have a band.
  return holidays
    .filter(({ date }) => scales.inDomain(date))
    .map((holiday, index) => (
      <rect
        key={index}
        className={styles.holiday}
        x={scales.xForDate(holiday.date) - width / 2}
        y={PLOT_TOP}
        width={width}
        height={PLOT_HEIGHT}
      >
        <title>{holidayTitle(holiday)}</title>
      </rect>
    ));
}

interface NoteMarkersProps {
  notes: readonly TimelineAnnotation[];
  scales: ChartScales;
  y: number;
}

/** One diamond a day, whatever was noted on it. */
export function NoteMarkers({ notes, scales, y }: NoteMarkersProps) {
  // Filtered before grouping, so a diamond is drawn only for days that have a place on the chart.
  const inside = notes.filter(({ date }) => scales.inDomain(date));
  return groupNotesByDate(inside).map(({ date, notes: ofDay }) => (
    <g key={date}>
      <title>{ofDay.map(({ text }) => `${formatCalendarDate(date)}: ${text}`).join('\n')}</title>
      <NoteGlyph x={scales.xForDate(date)} y={y} />
    </g>
  ));
}

export function NoteGlyph({ x, y }: { x: number; y: number }) {
  // A diamond 10 wide and 10 high around its centre: for x 100 and y 20 the corners are 100 15,
  // 105 20, 100 25 and 95 20.
  return <path className={styles.note} d={`M${x} ${y - 5}L${x + 5} ${y}L${x} ${y + 5}L${x - 5} ${y}Z`} />;
}

interface NotesAndHolidaysTableProps {
  notes: readonly TimelineAnnotation[];
  holidays: readonly TimelineHoliday[];
  coverage: HolidayCoverage | null;
  first: string | null;
  last: string | null;
}

/** What the drawn marks say, for those who can't see them. */
export function NotesAndHolidaysTable({
  notes,
  holidays,
  coverage,
  first,
  last,
}: NotesAndHolidaysTableProps) {
  const rows = notesAndHolidayRows(notes, holidays, first, last);
  // Independent of the rows: the sentence on coverage still appears when there is no table to
  // show.
  const sentence = holidayCoverageSentence(coverage, first, last);
  return (
    <div className="unseen">
      {rows.length > 0 && (
        <table>
          <caption>Notes and public holidays in this window</caption>
          <thead>
            <tr>
              <th scope="col">Date</th>
              <th scope="col">Kind</th>
              <th scope="col">Text</th>
              <th scope="col">Applies to</th>
            </tr>
          </thead>
          <tbody>
            {rows.map(({ date, kind, text, detail }, index) => (
              <tr key={index}>
                <th scope="row">{formatCalendarDate(date)}</th>
                <td>{kind}</td>
                <td>{text || <NullValue reason="No text" />}</td>
                <td>{detail}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      {sentence && <p>{sentence}</p>}
    </div>
  );
}

/**
 * Any scope other than 'state' reads as a public holiday, and only those with origin 'owner' get
 * the ending ", added by you".
 */
export function holidayTitle({ date, name, scope, origin }: TimelineHoliday): string {
  const where = scope === 'state' ? 'this state or territory' : 'public holiday';
  return `${formatCalendarDate(date)}: ${name} (${where})${origin === 'owner' ? ', added by you' : ''}`;
}
