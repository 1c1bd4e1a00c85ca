/*
 * Turns four health readings, each of which may be null, into a definition list. The dates and
 * worded values are gathered into rows first, so that one loop can treat them alike: a missing
 * reading loses its date line and gets a null mark with a reason made from its label.
 */
import { lcpSources } from '#shared/history/health-findings.ts';
import type { HistoryHealth } from '#shared/history/history-signals.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { formatInt } from '../../../../components/format/figures.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import styles from './entries.module.css';

/** The latest that the site's own checks found in a period. */
export function Health({ health }: { health: HistoryHealth }) {
  const { homeStatus, indexable, mobileLcpMs, bingIndexed } = health;
  // Each guard tests the reading object and not the value inside it. A reading of false therefore
  // becomes "No" and a page count of 0 is still formatted, while a null reading stays null and
  // reaches the ?? fallback below.
  const rows = [
    { label: 'Homepage status', date: homeStatus?.date, value: homeStatus && `HTTP ${homeStatus.value}` },
    {
      label: 'Indexing allowed',
      date: indexable?.date,
      value: indexable && (indexable.value ? 'Yes' : 'No'),
    },
    {
      label: 'Mobile LCP',
      date: mobileLcpMs?.date,
      value: mobileLcpMs && `${formatInt(mobileLcpMs.value)} ms · ${lcpSources[mobileLcpMs.source]}`,
    },
    {
      label: 'Bing indexed pages',
      date: bingIndexed?.date,
      value: bingIndexed && formatInt(bingIndexed.value),
    },
  ];
  return (
    <dl className={styles.facts}>
      {rows.map(({ label, date, value }) => (
        <div key={label}>
          <dt className="strong">{label}</dt>
          {date && <dd className="small muted">{formatCalendarDate(date)}</dd>}
          <dd>{value ?? <NullValue reason={`No ${label.toLowerCase()} reading`} />}</dd>
        </div>
      ))}
    </dl>
  );
}
