/*
 * Draws two rows, before and after a release, with dates, clicks and either a bar or a note on how
 * many days were reported. One test over both windows decides between bar and note, so the rows
 * never differ in kind.
 */
import type { ReleaseVerdictCard } from '#shared/releases/release-verdict-card.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { formatInt } from '../../../../components/format/figures.ts';
import styles from './search-windows.module.css';

/** The clicks before and after a release. Bars only where both windows are whole: else they would compare days, not clicks. */
export function SearchWindows({ verdict }: { verdict: ReleaseVerdictCard }) {
  const { affectedPrefixes, windowDays, preClicks, postClicks, preKnownDays, postKnownDays } = verdict;
  // Null means the coverage is unknown. Asking for more than 0 keeps a window length of 0 from
  // passing as whole. With windowDays 28, only 28 known days will do; 27 will not.
  const isWhole = (days: number | null) => days !== null && days > 0 && days === windowDays;
  const isComparable =
    isWhole(preKnownDays) && isWhole(postKnownDays) && preClicks !== null && postClicks !== null;
  // The larger count fills the full width: 200 before and 150 after give 100% and 75%. The floor
  // of 1 avoids dividing 0 by 0 when neither window had clicks.
  const most = Math.max(preClicks ?? 0, postClicks ?? 0, 1);
  const windows = [
    { name: 'Before', start: verdict.preStart, end: verdict.preEnd, clicks: preClicks, days: preKnownDays },
    {
      name: 'After',
      start: verdict.postStart,
      end: verdict.postEnd,
      clicks: postClicks,
      days: postKnownDays,
    },
  ];
  // Clicks of null read as no reading, whereas 0 is printed as a real count. Without bars, 20
  // known days of 28 read "20 of 28 days reported".
  return (
    <figure className={styles.windows}>
      <figcaption className="small muted">
        Google clicks · {affectedPrefixes.join(', ') || 'Whole site'} · Pacific time
      </figcaption>
      {windows.map(({ name, start, end, clicks, days }) => (
        <div key={name} data-window={name}>
          <div>
            <p>{name}</p>
            <p className="small muted">
              {start && end
                ? `${formatCalendarDate(start)} – ${formatCalendarDate(end)}`
                : 'Dates unavailable'}
            </p>
          </div>
          <p className="muted">
            {clicks === null ? (
              'No reading'
            ) : (
              <>
                <span className={`ask num ${styles.clicks}`}>{formatInt(clicks)}</span>{' '}
                {clicks === 1 ? 'click' : 'clicks'}
              </>
            )}
          </p>
          {isComparable ? (
            <span className={styles.bar} style={{ width: `${((clicks ?? 0) / most) * 100}%` }} />
          ) : (
            <p className="small muted">
              {days === null ? 'Coverage unknown' : `${days} of ${windowDays} days reported`}
            </p>
          )}
        </div>
      ))}
    </figure>
  );
}
