/*
 * Draws average ranks over time as lines, with a legend whose buttons single out one business and
 * a line of text that reads out one date. Pointer and arrow keys both set the same index into the
 * sorted dates, and from it come the vertical marker, the enlarged dots and the readout. Singling
 * out a series fades the others and narrows the readout, but leaves the dates as they are.
 * Positions and rank lookups come from the chart rules, so lines, guides and markers share one
 * scale.
 */
import { type KeyboardEvent, useState } from 'react';
import { formatPosition } from '../../../../components/format/figures.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { tip } from '../../../../components/pieces/tip.ts';
import styles from './bump-chart.module.css';
import {
  chartDates,
  dateX,
  latestRank,
  PLOT,
  type RankSeries,
  rankOn,
  rankY,
  readoutOn,
} from './bump-rules.ts';

/**
 * Cut from the front of the history, so its order decides who is drawn.
 */
const MOST_SERIES = 4;
/**
 * The ranks that get a horizontal line and a label. They are unevenly spaced because they go
 * through the same scale as the data.
 */
const GUIDES = [1, 5, 10, 20];
const EXPLANATION = 'Lower rank (#1) is higher';

/** The average rank of the site and of those it competes with, from grid to grid. */
export function BumpChart({ history }: { history: readonly RankSeries[] }) {
  // Holds a name, not an index, so the choice stays with a business when the order changes.
  // Pressing the chosen button again sets it back to null.
  const [isolated, setIsolated] = useState<string | null>(null);
  // An index into the dates, set by pointer and keyboard alike and cleared when the pointer leaves
  // the chart or the focus leaves the group.
  const [hovered, setHovered] = useState<number | null>(null);
  // Taken from the whole history and not from the drawn series, so the time axis doesn't depend on
  // who made the cut.
  const dates = chartDates(history);
  const series = history.slice(0, MOST_SERIES);
  // An index beyond the end, as after a shorter history has come in, gives undefined here and so
  // no marker and no readout.
  const date = hovered === null ? undefined : dates[hovered];
  // With one business singled out, only that one is read; otherwise the readout takes the first
  // two of the series it is given.
  const readout = date && readoutOn(date, isolated ? series.filter(({ name }) => name === isolated) : series);

  function press(event: KeyboardEvent) {
    const last = dates.length - 1;
    // With nothing selected, either arrow starts at the latest date. For 3 dates, left gives
    // max(0, 3 - 1) = 2 and right gives min(2, 2 + 1) = 2. At the ends the index stays put instead
    // of wrapping round.
    const next = {
      ArrowLeft: Math.max(0, (hovered ?? dates.length) - 1),
      ArrowRight: Math.min(last, (hovered ?? last) + 1),
      Home: 0,
      End: last,
    }[event.key];
    // Other keys, and arrows pressed with a modifier, are left to the browser. The comparison is
    // with undefined because 0 is a valid index.
    if (next === undefined || event.altKey || event.ctrlKey || event.metaKey) return;
    // Keeps the arrow, Home and End keys from scrolling the page as well.
    event.preventDefault();
    setHovered(next);
  }

  return (
    <section>
      <header className={styles.head}>
        <h3 className="head">Competitor Rank Bump Chart</h3>
        <p className="mono muted clip" aria-live="polite" {...(!readout && tip(EXPLANATION, EXPLANATION))}>
          {readout || EXPLANATION}
        </p>
      </header>
      {series.length === 0 || dates.length < 2 ? (
        <p className="muted">Collect at least 2 weekly grid snapshots to plot competitor rank movement.</p>
      ) : (
        <div className={styles.halves}>
          <div
            role="group"
            // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys read its dates.
            tabIndex={0}
            aria-label="Average rank by grid. Use the left and right arrow keys to read each date."
            onKeyDown={press}
            onBlur={() => setHovered(null)}
          >
            <svg
              className={styles.chart}
              viewBox="0 0 340 128"
              role="img"
              aria-label="Weekly local pack competitor rank bump chart"
              onPointerLeave={() => setHovered(null)}
            >
              {GUIDES.map((rank) => (
                <g key={rank}>
                  <path className={styles.guide} d={`M${PLOT.left} ${rankY(rank)}H${PLOT.right}`} />
                  <text x="23" y={rankY(rank) + 3} textAnchor="end">
                    #{rank}
                  </text>
                </g>
              ))}
              <text x={PLOT.left} y="124">
                {dates[0]}
              </text>
              <text x={PLOT.right} y="124" textAnchor="end">
                {dates.at(-1)}
              </text>
              {date && (
                <path
                  className={styles.day}
                  d={`M${dateX(hovered!, dates.length)} ${PLOT.top}V${PLOT.bottom}`}
                />
              )}
              {dates.map((each, index) => {
                // Each date has an upright strip centred on it that catches the pointer, so nobody
                // needs to hit a dot. With 3 dates a strip is 300 / 3 = 100 wide, around x 28, 178
                // and 328.
                const width = (PLOT.right - PLOT.left) / dates.length;
                return (
                  <rect
                    key={each}
                    className={styles.column}
                    x={dateX(index, dates.length) - width / 2}
                    y={PLOT.top}
                    width={width}
                    height={PLOT.bottom - PLOT.top}
                    onPointerEnter={() => setHovered(index)}
                  />
                );
              })}
              {series.map((each, place) => (
                <Line
                  key={`${place} ${each.name}`}
                  series={each}
                  look={lookOf(each, place)}
                  faded={isolated !== null && isolated !== each.name}
                  dates={dates}
                  date={date}
                />
              ))}
            </svg>
          </div>
          <div className={styles.series} role="group" aria-label="Toggle competitor rank series">
            {series.map((each, place) => {
              const rank = latestRank(each);
              return (
                <button
                  key={`${place} ${each.name}`}
                  type="button"
                  aria-pressed={isolated === each.name}
                  data-faded={(isolated !== null && isolated !== each.name) || undefined}
                  data-offline-ok=""
                  onClick={() => setIsolated(isolated === each.name ? null : each.name)}
                >
                  <svg
                    viewBox="0 0 18 4"
                    width="18"
                    height="4"
                    aria-hidden="true"
                    data-look={lookOf(each, place)}
                  >
                    <path d="M0 2H18" />
                  </svg>
                  <span className="clip">{each.isOwnSite ? 'Own Site' : each.name}</span>
                  <span className="num">
                    {rank === null ? (
                      <NullValue reason="Not ranked in the latest week" />
                    ) : (
                      `#${formatPosition(rank)}`
                    )}
                  </span>
                </button>
              );
            })}
          </div>
        </div>
      )}
    </section>
  );
}

interface LineProps {
  series: RankSeries;
  look: string;
  faded: boolean;
  /**
   * The dates of the whole chart, also those on which this series has no rank; they fix where each
   * point stands.
   */
  dates: readonly string[];
  /** The day pointed at */
  date: string | undefined;
}

function Line({ series, look, faded, dates, date }: LineProps) {
  // Dates without a rank are dropped, but the index still counts them, so the other points keep
  // their places. The line then runs straight across the gap.
  const points = dates.flatMap((each, index) => {
    const rank = rankOn(series, each);
    return rank === null ? [] : [{ date: each, rank, x: dateX(index, dates.length), y: rankY(rank) }];
  });
  // One point makes no line, so the series isn't drawn at all; its legend button remains.
  if (points.length < 2) return null;
  const radius = series.isOwnSite ? 3 : 2;
  return (
    <g data-look={look} data-faded={faded || undefined}>
      <path d={`M${points.map(({ x, y }) => `${x} ${y}`).join('L')}`} />
      {points.map((point) => (
        <circle
          key={point.date}
          cx={point.x}
          cy={point.y}
          r={point.date === date ? radius + 1 : radius}
          data-tip={`${series.name}: avg #${formatPosition(point.rank)}`}
        />
      ))}
    </g>
  );
}

/**
 * The own site keeps its look wherever it stands in the list. Of the others, only the one at index
 * 1 gets the second look.
 */
function lookOf({ isOwnSite }: RankSeries, place: number): 'own' | 'second' | 'other' {
  return isOwnSite ? 'own' : place === 1 ? 'second' : 'other';
}
