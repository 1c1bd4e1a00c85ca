import styles from './mini-grid-matrix.module.css';

interface MiniGridMatrixProps {
  top3: number;
  total: number;
}

const WIDTH = 24;

/** How much of a map grid is in the top three. Which pins is not known, so the filled ones grow from the middle. */
export function MiniGridMatrix({ top3, total }: MiniGridMatrixProps) {
  const side = total >= 40 ? 7 : 5;
  const filled = Math.round((Math.max(0, top3) / Math.max(1, total)) * side * side);
  const cell = WIDTH / side;
  const dot = side === 7 ? 2.4 : 3.2;
  return (
    <svg className={styles.grid} viewBox="0 0 24 24" width={WIDTH} height={WIDTH} aria-hidden="true">
      {fromTheMiddle(side).map(({ row, col }, at) => (
        <rect
          key={`${row} ${col}`}
          data-filled={at < filled || undefined}
          x={(col + 0.5) * cell - dot / 2}
          y={(row + 0.5) * cell - dot / 2}
          width={dot}
          height={dot}
          rx={0.9}
        />
      ))}
    </svg>
  );
}

/** Row by row where the distance is the same: sorting keeps that order. */
function fromTheMiddle(side: number) {
  const middle = (side - 1) / 2;
  return Array.from({ length: side * side }, (_, at) => {
    const [row, col] = [Math.floor(at / side), at % side];
    return { row, col, distance: (row - middle) ** 2 + (col - middle) ** 2 };
  }).sort((a, b) => a.distance - b.distance);
}
