/*
 * Draws a column for each day, a cross where the reading is missing, and a pin on days with
 * releases. The shapes are in an SVG that stretches without keeping its proportions; names and
 * cursor are HTML laid over it, placed by percentages so that they meet the columns at any width.
 */
import type { Compared } from '../report-words.ts';
import styles from './clicks-timeline.module.css';
import { releaseNames } from './release-names.ts';

/** Each day has a slot of this width in the drawing, which is stretched to its place. */
const SLOT = 10;
const HEIGHT = 100;

interface DailyClicksProps {
  report: Compared;
  /** The day that is looked at */
  cursor: number | null;
}

export function DailyClicks({ report, cursor }: DailyClicksProps) {
  const { daily, current, releases } = report;
  // Starts at 1, so that a row of zeros or missing readings does not divide by 0.
  const peak = daily.reduce((most, { clicks }) => Math.max(most, clicks ?? 0), 1);
  // The middle of a slot as a share of the row: place 0 of 20 days is at 2.5%.
  const middle = (place: number) => `${((place + 0.5) / daily.length) * 100}%`;
  const pins = releaseNames(daily, releases);
  return (
    <div className={styles.drawing}>
      <svg aria-hidden="true" viewBox={`0 0 ${SLOT * daily.length} ${HEIGHT}`} preserveAspectRatio="none">
        {daily.map(({ date, clicks }, place) => {
          const left = SLOT * place;
          if (clicks === null) {
            return <path key={date} className={styles.missing} d={`M${left + 1} 90l8 10m0 -10l-8 10`} />;
          }
          // The peak takes 88 of the 100 units, so half of it takes 44. A day with 0 clicks keeps
          // a sliver of 1.5, which tells it from a missing one.
          const height = Math.max(1.5, (88 * clicks) / peak);
          return (
            <rect
              key={date}
              data-before={date < current.startDate || undefined}
              x={left + 1.1}
              y={HEIGHT - height}
              width={7.8}
              height={height}
              rx={0.9}
            />
          );
        })}
        {pins.map(({ place }) => (
          <path key={place} className={styles.pin} d={`M${SLOT * place + SLOT / 2} 5V${HEIGHT}`} />
        ))}
      </svg>
      {pins.map(({ place, name, room, side }) => (
        <span key={place} className={styles.release} style={{ left: middle(place) }}>
          {room > 0 && (
            <span data-side={side} style={{ maxWidth: `calc(${room * 100}cqw - 20px)` }}>
              {name}
            </span>
          )}
        </span>
      ))}
      {cursor !== null && <i className={styles.cursor} style={{ left: middle(cursor) }} />}
      <i className={styles.closed} />
    </div>
  );
}
