/*
 * Shows how clicks divide among segments, as one bar and a legend with the numbers. Both work out
 * shares from the same total, so bar, tips and legend agree. The bar leaves out segments without
 * clicks, while the legend lists them too.
 */
import type { GscSegmentBucket } from '#bridge/records/site-timeline.ts';
import { sumOf } from '#shared/sum.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import styles from './click-shares.module.css';

/** One bar of all clicks, and what its pieces are. */
export function ClickShares({ segments }: { segments: readonly GscSegmentBucket[] }) {
  const total = sumOf(segments, ({ clicks }) => clicks);
  // With 30 of 40 clicks this gives "75.0%". A total of 0 would give NaN: the bar avoids it by its
  // filter, the legend by asking for a total above 0. There clickSharePct only tells whether the
  // share is known; its value isn't printed.
  const shareOf = (clicks: number) => `${((clicks / total) * 100).toFixed(1)}%`;
  return (
    <>
      <div role="img" aria-label="GSC click share by segment" className={styles.bar}>
        {segments
          .filter(({ clicks }) => clicks > 0)
          .map(({ segment, label, clicks }) => (
            <span
              key={segment}
              data-segment={segment}
              data-tip={`${label}: ${plural(clicks, 'click')} (${shareOf(clicks)})`}
              style={{ width: `${(clicks / total) * 100}%` }}
            />
          ))}
      </div>
      <ul className={styles.legend}>
        {segments.map(({ segment, label, clicks, clickSharePct }) => (
          <li key={segment}>
            <i data-segment={segment} />
            <span className="clip">{label}</span>
            <span className="muted num">
              <span className="strong">{formatInt(clicks)}</span> {clicks === 1 ? 'click' : 'clicks'} (
              {clickSharePct !== null && total > 0 ? shareOf(clicks) : <NullValue reason="Share not known" />}
              )
            </span>
          </li>
        ))}
      </ul>
    </>
  );
}
