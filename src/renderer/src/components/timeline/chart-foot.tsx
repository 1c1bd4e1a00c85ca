/*
 * Renders what stands below the drawing: a legend, the button that opens the numbers table, a
 * holiday explanation, and the tables of numbers, notes with holidays, and alerts. The legend is
 * worked out from the same content and scales as the drawing, so it names a mark only where the
 * range holds one. Whether the table is open is kept by the caller; the button merely asks for the
 * opposite through the callback. The memo compares each spread prop on its own, so callers have to
 * keep the identity of the model, scales and lists stable for it to help.
 */
import { GitCommitHorizontal, Snowflake } from 'lucide-react';
import { memo, type ReactNode, useId } from 'react';
import type { HolidayCoverage } from '#shared/daemon-registry/holidays.ts';
import { formatDay } from '#shared/timeline/day-numbers.ts';
import { LinkButton } from '../pieces/button.tsx';
import { Disclosure } from '../pieces/disclosure.tsx';
import { AlertLegend, AlertsTable } from './alerts-layer.tsx';
import type { ChartContent } from './chart-drawing.tsx';
import styles from './chart-foot.module.css';
import { holidayLegendText } from './holiday-coverage-text.ts';
import { NoteGlyph, NotesAndHolidaysTable } from './notes-layer.tsx';
import { NumbersTable } from './numbers-table.tsx';
import { freezeStrips } from './release-marks.tsx';

interface ChartFootProps extends ChartContent {
  holidayCoverage: HolidayCoverage | null;
  isTableOpen: boolean;
  onTable(isOpen: boolean): void;
}

/** What the marks of the chart mean, and all that is drawn in tables. It stays as it is while the pointer moves. */
export const ChartFoot = memo(({ holidayCoverage, isTableOpen, onTable, ...content }: ChartFootProps) => {
  const { model, domain, series, scales, notes, holidays, alertMarkers } = content;
  // Goes both to the button's aria-controls and to the table, which is how assistive technology
  // links the two.
  const tableId = useId();
  // With complete coverage and a count of 0 the holiday text is null and the disclosure
  // disappears, so holidays outside the range mustn't be counted.
  const shownHolidays = holidays.filter(({ date }) => scales.inDomain(date)).length;
  // The heading of the disclosure depends on how this text begins: "No " opens the sentence about
  // missing data, so rewording that sentence would also change the heading.
  const holidayText = holidayLegendText(holidayCoverage, domain.start, domain.end, shownHolidays);
  return (
    <>
      <div className={styles.foot}>
        <Legend {...content} />
        <LinkButton
          data-offline-ok=""
          aria-expanded={isTableOpen}
          aria-controls={tableId}
          onClick={() => onTable(!isTableOpen)}
        >
          {isTableOpen ? 'Hide the table' : 'Show the numbers as a table'}
        </LinkButton>
      </div>
      {holidayText && (
        <Disclosure
          className="small"
          summary={holidayText.startsWith('No ') ? 'Holiday data incomplete' : 'Public holidays'}
        >
          <p className="muted">{holidayText}</p>
        </Disclosure>
      )}
      <NumbersTable id={tableId} model={model} metricLabel={series.metricLabel} isOpen={isTableOpen} />
      <NotesAndHolidaysTable
        notes={notes}
        holidays={holidays}
        coverage={holidayCoverage}
        first={domain.start}
        last={domain.end}
      />
      <AlertsTable markers={alertMarkers} />
    </>
  );
});

/** Only the marks that the chart has. */
function Legend({ model, domain, series, scales, releases, freezes, notes, alertMarkers }: ChartContent) {
  // Releases are matched by their own day, while freezes are matched by the strips they leave in
  // the domain. A release before the first day can therefore give a freeze entry without a release
  // entry.
  const { grain, lag } = model;
  return (
    <ul className={styles.legend}>
      <li className="unseen">
        {series.plotLabel} ({grain === 'weekly' ? 'weekly totals' : 'daily'})
      </li>
      {releases.some(({ release_date }) => scales.inDomain(release_date)) && (
        <LegendItem icon={<GitCommitHorizontal />}>Release</LegendItem>
      )}
      {freezeStrips(freezes, domain).length > 0 && (
        <LegendItem icon={<Snowflake data-tone="warn" />}>Route freeze</LegendItem>
      )}
      {notes.some(({ date }) => scales.inDomain(date)) && (
        <LegendItem
          icon={
            <svg width={12} height={12} aria-hidden="true">
              <NoteGlyph x={6} y={6} />
            </svg>
          }
        >
          Note
        </LegendItem>
      )}
      <AlertLegend markers={alertMarkers} />
      {lag && (
        <LegendItem icon={<i className={styles.hatched} />}>
          No final Search Console data collected after {formatDay(lag.finalDataDate)}
        </LegendItem>
      )}
    </ul>
  );
}

function LegendItem({ icon, children }: { icon: ReactNode; children: ReactNode }) {
  return (
    <li>
      {icon}
      {children}
    </li>
  );
}
