/*
 * Draws the estimated click change of each factor as a row with its old and new value, a bar and a
 * signed amount, and separately gives the average position of both periods. Rows keep the order
 * they arrive in, so the list's label holds only if the factors come sorted by loss.
 */
import { formatRate } from '#shared/history/history-metrics.ts';
import { plainNumber } from '#shared/plain-number.ts';
import type { SearchAutopsy } from '#shared/search/investigation.ts';
import type { SearchMetrics } from '#shared/search/search-changes.ts';
import { formatInt } from '../../../../components/format/figures.ts';
import { toneOf } from '../report-words.ts';
import styles from './autopsy.module.css';

/**
 * Keyed by the metric of a factor; a further metric needs an entry here before its row can be
 * drawn.
 */
const FACTORS = {
  impressions: { name: 'Impressions', read: formatInt },
  ctrPercent: { name: 'Click-through rate', read: formatRate },
};

/** What impressions and click-through rate cost, one below the other on one scale. */
export function FactorRows({ autopsy: { factors } }: { autopsy: Pick<SearchAutopsy, 'factors'> }) {
  // Bars are measured against the largest change in either direction: -30 and +10 give widths of
  // 100% and about 33%. The floor of 0.01 keeps the division valid when all changes are 0.
  const most = Math.max(0.01, ...factors.map(({ estimatedClickChange }) => Math.abs(estimatedClickChange)));
  return (
    <ol aria-label="Estimated click changes, largest loss first" className={styles.factors}>
      {factors.map(({ metric, previous, current, estimatedClickChange: change }) => {
        const { name, read } = FACTORS[metric];
        return (
          <li key={metric}>
            <span className="strong">{name}</span>
            <span className="muted">
              {read(previous)} → {read(current)}
            </span>
            <i
              aria-hidden="true"
              data-tone={toneOf(change)}
              style={{ width: `${(Math.abs(change) * 100) / most}%` }}
            />
            <b className={toneOf(change)}>
              {change > 0 && '+'}
              {plainNumber(change)} {Math.abs(change) === 1 ? 'click' : 'clicks'}
            </b>
          </li>
        );
      })}
    </ol>
  );
}

interface AveragePositionProps {
  previous: Pick<SearchMetrics, 'position'>;
  current: Pick<SearchMetrics, 'position'>;
}

export function AveragePosition({ previous, current }: AveragePositionProps) {
  // Without a position on both sides there is no comparison, so nothing is drawn.
  if (previous.position === null || current.position === null) return null;
  return (
    <span className="muted num">
      Average position {plainNumber(previous.position)} → {plainNumber(current.position)}
    </span>
  );
}
