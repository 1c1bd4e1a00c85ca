import styles from './specimen.module.css';

const WIDTH = 118;
const HEIGHT = 31;
const DAYS = 28;

/** Stands in for the sparkline of a table row: as high as the row, whose hairline is its zero. */
export function Trend({ days }: { days: number[] }) {
  const point = (value: number, day: number) =>
    `${((WIDTH - 9) * day) / (DAYS - 1)} ${HEIGHT - 1 - (value / 90) * (HEIGHT - 8)}`;
  return (
    <svg className={styles.trend} viewBox={`0 0 ${WIDTH} ${HEIGHT}`} aria-hidden="true">
      <path d={`M${days.map(point).join('L')}`} />
    </svg>
  );
}
