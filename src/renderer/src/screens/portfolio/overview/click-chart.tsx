/*
 * Plots the daily clicks of two consecutive periods as overlaid lines and lets a mouse or the
 * keyboard pick a day to compare. The one series is cut into an earlier and a later period, and
 * both are drawn on the same vertical scale. Mouse movement sets a hovered day, while the range
 * input sets a remembered one. The two are merged into a single active day, which drives the guide
 * line, the dots with their tips and the caption.
 */
import { type PointerEvent, useId, useState } from 'react';
import { addDays } from '#shared/calendar-day.ts';
import { formatInt } from '../../../components/format/figures.ts';
import { tip } from '../../../components/pieces/tip.ts';
import type { PeriodDays } from '../model/portfolio-view.ts';
import styles from './click-chart.module.css';
import { dayCaption, periodDates } from './click-days.ts';

interface ClickChartProps {
  /** Both periods day by day, oldest first */
  series: readonly number[];
  /** The last day */
  through: string;
  /**
   * Length of one period, so the series has to hold twice as many entries. The lookups by day rely
   * on that.
   */
  days: PeriodDays;
}

/** In percent of the plot's height, with room for a line's width and its dots */
const TOP = 6;
/**
 * Greater than TOP because SVG measures y downwards: no clicks lie at 96, the highest day at 6.
 */
const BASE = 96;

/** The latest period over the one before, each day above its counterpart. */
export function ClickChart({ series, through, days }: ClickChartProps) {
  // Index of the day last picked with the range input, null before the first pick. It outlives a
  // loss of focus, so the keyboard resumes where it was.
  const [cursor, setCursor] = useState<number | null>(null);
  const [isFocused, setIsFocused] = useState(false);
  const [hover, setHover] = useState<number | null>(null);
  const gradient = useId();

  // Index of a period's last day. The horizontal scale divides by it, so a period needs at least
  // two days.
  const end = days - 1;
  const previous = series.slice(0, days);
  const latest = series.slice(days);
  // Taken over both periods, so that their heights compare. The 1 keeps a series of zeros from
  // dividing by zero; it then lies flat on the base.
  const ceiling = Math.max(1, ...series);
  const x = (day: number) => (day * 100) / end;
  // With a ceiling of 200, 50 clicks lie at 96 - 90 * 50 / 200 = 73.5.
  const y = (clicks: number) => BASE - ((BASE - TOP) * clicks) / ceiling;
  const line = (period: readonly number[]) =>
    `M${period.map((clicks, day) => `${x(day).toFixed(2)} ${y(clicks).toFixed(2)}`).join('L')}`;

  // For 28 days through 19 Dec, day 0 is 27 days earlier, 22 Nov. Its counterpart is another 28
  // days back, 25 Oct.
  const latestOn = (day: number) => dayCaption(addDays(through, day - end), latest[day]!);
  const previousOn = (day: number) => dayCaption(addDays(through, day - end - days), previous[day]!);
  // The mouse outranks the keyboard. Focus without a pick means the last day, and null means that
  // no day is compared, so the caption names whole periods.
  const active = hover ?? (isFocused ? (cursor ?? end) : null);
  const shown = active ?? end;
  const chosen = cursor ?? end;

  function follow({ currentTarget, pointerType, buttons, clientX }: PointerEvent) {
    const box = currentTarget.getBoundingClientRect();
    // Touch and dragging are left to the range input. A box without width would make the division
    // below meaningless.
    if (pointerType !== 'mouse' || buttons !== 0 || box.width === 0) return;
    // Clamped, so that the rounded day stays within 0 to `end`. In a box 280 wide, a pointer 100
    // from the left gives 0.357 * 27 = 9.6, thus day 10.
    const across = Math.min(1, Math.max(0, (clientX - box.left) / box.width));
    setHover(Math.round(across * end));
  }

  return (
    <figure
      className={styles.chart}
      aria-label="Daily clicks. The solid line shows this period and the dashed line shows the previous period."
    >
      <div className={styles.scale} aria-hidden>
        <span>{formatInt(ceiling)}</span>
        <span>0</span>
      </div>
      <div className={styles.final}>
        <div className={styles.plot} onPointerMove={follow} onPointerLeave={() => setHover(null)}>
          <svg viewBox="0 0 100 100" preserveAspectRatio="none" aria-hidden>
            <defs>
              <linearGradient id={gradient} x1="0" y1="0" x2="0" y2="1">
                <stop offset="0" className={styles.near} />
                <stop offset="1" className={styles.far} />
              </linearGradient>
            </defs>
            <path className={styles.grid} d={`M0 ${TOP}H100M0 ${(TOP + BASE) / 2}H100M0 ${BASE}H100`} />
            <path d={`${line(latest)}V${BASE}H0Z`} fill={`url(#${gradient})`} />
            <path className={styles.previous} d={line(previous)} />
            <path className={styles.latest} d={line(latest)} />
            {active !== null && <path className={styles.cursor} d={`M${x(active)} 0V100`} />}
          </svg>
          <input
            type="range"
            min={0}
            max={end}
            value={chosen}
            aria-label="Compare daily Google clicks"
            aria-description="Use the arrow keys to compare corresponding days."
            aria-valuetext={`${latestOn(chosen)}, previously ${previousOn(chosen)}`}
            onFocus={() => setIsFocused(true)}
            onBlur={() => {
              setIsFocused(false);
              setHover(null);
            }}
            onKeyDown={() => setHover(null)}
            onChange={(event) => {
              // The hover is cleared as well, since it would otherwise outrank the day just
              // picked.
              setCursor(event.target.valueAsNumber);
              setHover(null);
            }}
          />
          {active !== null && (
            <span
              className={styles.dot}
              data-period="previous"
              aria-hidden
              style={{ left: `${x(active)}%`, top: `${y(previous[active]!)}%` }}
              {...tip(`Previous period · ${previousOn(active)}`)}
            />
          )}
          <span
            className={styles.dot}
            aria-hidden
            style={{ left: `${x(shown)}%`, top: `${y(latest[shown]!)}%` }}
            {...tip(`Current period · ${latestOn(shown)}`)}
          />
        </div>
      </div>
      <figcaption>
        <span>{active === null ? periodDates(through, days) : latestOn(active)}</span>
        <span data-period="previous">
          {active === null ? periodDates(addDays(through, -days), days) : previousOn(active)}
        </span>
      </figcaption>
    </figure>
  );
}
