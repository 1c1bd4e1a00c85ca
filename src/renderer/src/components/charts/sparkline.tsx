/*
 * Draws daily values as a small SVG with a text reading beside it. The values are split into runs
 * of known days, and each run becomes its own line or dot, so a gap is never bridged. The hovered
 * day is the only state: it moves the reading, the guide and the marked dot together, and without
 * it they fall back to the last day or vanish.
 */
import { type PointerEvent, useState } from 'react';
import { type Known, type KnownRun, knownRuns } from '#shared/timeline/known-values.ts';
import { formatInt, nullText } from '../format/figures.ts';
import { NullValue } from '../pieces/null-value.tsx';
import styles from './sparkline.module.css';

interface SparklineProps {
  /** One a day, oldest first; null where it isn't known */
  values: readonly Known[] | null | undefined;
  width?: number;
  height?: number;
  /** What the line shows. How much of it is known follows by itself. */
  ariaLabel?: string;
}

/** The room above and below the line, so that its dots stay whole */
const INSET = 2.5;

/** A short line of daily values in a table's cell. What isn't known leaves a gap. */
export function Sparkline({
  values,
  width = 84,
  height = 20,
  ariaLabel = '28-day non-brand clicks trend',
}: SparklineProps) {
  const [hovered, setHovered] = useState<number | null>(null);
  // Two values are the minimum because x divides by the last index, which would be 0 for a single
  // day.
  if (!values || values.length < 2) return <NullValue reason="Not enough daily GSC history yet" />;
  const runs = knownRuns(values);
  if (runs.length === 0) return <NullValue reason="No daily GSC data in these days" />;

  const end = values.length - 1;
  const known = runs.flat().map(({ value }) => value);
  // Zero is always within the scale, so the height of a line shows its size and not just its
  // variation. The span is at least 1, which keeps y from dividing by zero when all values are 0.
  const lowest = Math.min(0, ...known);
  const span = Math.max(1, Math.max(1, ...known) - lowest);
  const x = (day: number) => (day * width) / end;
  const y = (value: number) => height - INSET - ((value - lowest) / span) * (height - 2 * INSET);
  const line = (run: KnownRun) =>
    run.map(({ index, value }) => `${x(index).toFixed(1)} ${y(value).toFixed(1)}`).join('L');
  // The last day is marked even if it is unknown; the reading is then a dash and no dot is drawn.
  const marked = hovered ?? end;
  const markedValue = values[marked]!;

  function follow({ currentTarget, clientX }: PointerEvent) {
    const box = currentTarget.getBoundingClientRect();
    // Without a width the division below would give no usable day.
    if (box.width === 0) return;
    const across = Math.min(1, Math.max(0, (clientX - box.left) / box.width));
    // Snaps to the nearest day: halfway across 28 values is 0.5 * 27 = 13.5, so index 14, read as
    // D15.
    setHovered(Math.round(across * end));
  }

  return (
    <span className={styles.sparkline}>
      <span className={styles.reading} aria-hidden={hovered === null}>
        D{marked + 1}: {nullText(markedValue, formatInt)}
      </span>
      <svg
        width={width}
        height={height}
        viewBox={`0 0 ${width} ${height}`}
        role="img"
        aria-label={`${ariaLabel}: ${known.length} of ${values.length} days known${
          values[end] === null ? '' : `, latest ${formatInt(values[end]!)}`
        }`}
        onPointerMove={follow}
        onPointerLeave={() => setHovered(null)}
      >
        <path className={styles.base} d={`M0 ${height - 0.5}H${width}`} />
        {runs.map((run) => {
          const [first] = run as [KnownRun[number]];
          if (run.length === 1) {
            // A path through a single point would have no length to draw, so a lone day gets a
            // dot.
            return <circle key={first.index} cx={x(first.index)} cy={y(first.value)} r={1.6} />;
          }
          return (
            <g key={first.index}>
              <path
                className={styles.area}
                d={`M${x(first.index).toFixed(1)} ${height}L${line(run)}L${x(run.at(-1)!.index).toFixed(1)} ${height}Z`}
              />
              <path className={styles.line} d={`M${line(run)}`} />
            </g>
          );
        })}
        {hovered !== null && <path className={styles.guide} d={`M${x(hovered)} 0V${height}`} />}
        {markedValue !== null && (
          <circle
            className={hovered === null ? undefined : styles.point}
            cx={x(marked)}
            cy={y(markedValue)}
            r={hovered === null ? 2.2 : 2.8}
          />
        )}
      </svg>
    </span>
  );
}
