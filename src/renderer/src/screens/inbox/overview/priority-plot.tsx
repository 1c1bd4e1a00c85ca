/*
 * Draws the counts of open entries as an SVG ring, with one figure and its label in the middle.
 * arcs turns the counts into a start and a length for each priority that has entries. The circles
 * drawn with dashes set pathLength to 100, so those numbers serve directly as dash lengths and
 * offsets. The group is turned by -90 degrees so that the ring begins at the top, and the two
 * texts stay outside it to remain upright.
 */
import type { TriageSeverity } from '#shared/daemon-registry/outputs/inbox.ts';
import { PRIORITIES } from '#shared/inbox/inbox-vocabulary.ts';
import { formatInt } from '../../../components/format/figures.ts';
import { PRIORITY_LABELS, type PriorityCounts, priorityWords } from './priorities.ts';
import styles from './priority-plot.module.css';

interface PriorityPlotProps {
  counts: PriorityCounts;
  highlight: TriageSeverity | 'all';
}

/** Beyond these, cuts between the entries would eat up the arcs. */
const MOST_CUTS = 90;
/**
 * In hundredths of the circle, like the arcs. At 90 entries a piece spans about 1.11, so 0.71 of
 * it is left beside the cut.
 */
const CUT = 0.4;

/** The open entries as a ring, cut into one piece each. Lengths are hundredths of the circle. */
export function PriorityPlot({ counts, highlight }: PriorityPlotProps) {
  const { total } = counts;
  return (
    <svg
      className={styles.plot}
      viewBox="0 0 180 180"
      role="img"
      aria-label={`${total} open entries. ${priorityWords(counts)}.`}
    >
      <g transform="rotate(-90 90 90)">
        <circle
          className={styles.scale}
          cx="90"
          cy="90"
          r="82"
          pathLength="100"
          strokeDasharray="0.26 0.74"
        />
        {arcs(counts).map(({ priority, start, length }) => (
          <circle
            key={priority}
            className={styles.arc}
            data-priority={priority}
            data-highlight={highlight === 'all' ? undefined : highlight === priority}
            cx="90"
            cy="90"
            r="68"
            pathLength="100"
            strokeDasharray={`${length} ${100 - length}`}
            strokeDashoffset={-start}
          />
        ))}
        {total > 1 && total <= MOST_CUTS && (
          <circle
            className={styles.cuts}
            cx="90"
            cy="90"
            r="68"
            pathLength="100"
            strokeDasharray={`${CUT} ${100 / total - CUT}`}
            strokeDashoffset={CUT / 2}
          />
        )}
        <circle className={styles.inner} cx="90" cy="90" r="55" />
      </g>
      <text className={styles.figure} x="90" y="94">
        {formatInt(highlight === 'all' ? total : counts[highlight])}
      </text>
      <text className={styles.label} x="90" y="113">
        {highlight === 'all' ? 'Open' : PRIORITY_LABELS[highlight]}
      </text>
    </svg>
  );
}

/** Each priority's share of the circle, with half a gap free at both ends. */
function arcs(counts: PriorityCounts) {
  // Adds up the full shares, gaps included, so that the gap of one arc doesn't shift the next.
  let end = 0;
  return PRIORITIES.filter((priority) => counts[priority] > 0).map((priority) => {
    const share = (counts[priority] / counts.total) * 100;
    // A fifth of the share but at most 0.95, so a tiny share keeps four fifths of its length. With
    // 3 high, 6 medium and 3 info the shares are 25, 50 and 25, the gap is 0.95 each time, and the
    // arcs start at 0.475, 25.475 and 75.475.
    const gap = Math.min(share / 5, 0.95);
    const start = end + gap / 2;
    end += share;
    return { priority, start, length: share - gap };
  });
}
