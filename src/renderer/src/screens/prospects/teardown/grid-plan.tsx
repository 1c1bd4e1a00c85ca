import { plainNumber } from '#shared/plain-number.ts';
import { isGridRadius } from '#shared/validate-grid-area.ts';
import styles from './grid-plan.module.css';

interface GridPlanProps {
  size: 5 | 7;
  /** In kilometres, from the centre to the outermost pins on the axes. NaN for what is no number. */
  radius: number;
}

const CENTRE = 54;
/** From the first pin of a row to its last */
const SPAN = 84;

/** The grid as it will be asked for. What it found is shown elsewhere. */
export function GridPlan({ size, radius }: GridPlanProps) {
  const places = Array.from({ length: size }, (_, at) => 12 + (at * SPAN) / (size - 1));
  const spacing = isGridRadius(radius) ? plainNumber((2 * radius) / (size - 1)) : null;
  const reach = spacing === null ? '' : `, ${radius} km from the centre to each edge`;
  return (
    <figure className={styles.plan}>
      <svg
        viewBox="0 0 108 108"
        role="img"
        aria-label={`Planned Maps grid of ${size} by ${size} pins around the centre point${reach}.`}
      >
        <circle className={styles.area} cx={CENTRE} cy={CENTRE} r={SPAN / 2} />
        <circle className={styles.halfway} cx={CENTRE} cy={CENTRE} r={SPAN / 4} />
        <path className={styles.axes} d="M0 54H108M54 0V108" />
        {places.flatMap((y) =>
          places.map((x) =>
            x === CENTRE && y === CENTRE ? (
              <g key="centre">
                <circle className={styles.pin} cx={x} cy={y} r={4.4} />
                <circle className={styles.hole} cx={x} cy={y} r={1.8} />
              </g>
            ) : (
              <circle key={`${x} ${y}`} className={styles.pin} cx={x} cy={y} r={2.2} />
            ),
          ),
        )}
      </svg>
      <figcaption>{spacing === null ? 'Grid layout' : `${spacing} km spacing`}</figcaption>
    </figure>
  );
}
