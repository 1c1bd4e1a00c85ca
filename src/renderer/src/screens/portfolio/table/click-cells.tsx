/*
 * Shows a site's 28-day clicks and their change from the 28 days before. A missing total becomes a
 * `NullValue` that explains itself from the coverage; a known one opens a popover on its period,
 * scope and source.
 */
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { addDays } from '#shared/calendar-day.ts';
import { scopeLabel } from '#shared/history/history-metrics.ts';
import { plainDate } from '#shared/plain-date.ts';
import { formatDeltaPct, formatInt } from '../../../components/format/figures.ts';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { ProvenancePopover } from '../../../components/provenance/provenance-popover.tsx';
import { freeOf } from './free-of.ts';
import { SharedMark } from './shared-mark.tsx';
import styles from './sites-table.module.css';

export function ClicksCell({ row }: { row: PortfolioRow }) {
  const { name, gsc_clicks_28d: clicks, gsc_coverage: coverage, gsc_property_trend: trend, provenance } = row;
  const { whoseSearches: whose, filterScope } = coverage ?? {};
  if (clicks === null) {
    // Joins only the parts that exist. With none, the result is an empty string, which is why the
    // next line falls back with `||`.
    const reason = [coverage?.label, begun(coverage), coverage?.stoppedReason].filter(Boolean).join('. ');
    return <NullValue reason={reason || 'No GSC daily data collected yet'} />;
  }
  // Where most sites have no later day yet, they end earlier here than in the site's own lenses.
  const [lastDay] = [coverage?.dataThrough, trend?.through].filter((day) => typeof day === 'string').sort();
  const scope = filterScope && scopeLabel(filterScope);
  // Names the earlier of the two last days: with coverage to 8 Dec and a trend to 6 Dec, the text
  // says 6 Dec. With neither day known, the whole sentence is left out.
  const days = lastDay && `${scope ? `${scope}, ` : ''}28 days to ${plainDate(lastDay)}.`;
  return (
    <ProvenancePopover
      provenance={freeOf(provenance, [days, whose].filter(Boolean).join(' '))}
      title={`${name} — 28d GSC Clicks`}
      triggerLabel={`${formatInt(clicks)} Search Console clicks in 28 days, ${name}`}
    >
      <b>{formatInt(clicks)}</b>
      {scope && filterScope !== 'unfiltered' && <span className={styles.scope}>{scope}</span>}
      {whose && <SharedMark />}
    </ProvenancePopover>
  );
}

/** Of a new site's searches, there are no 28 days yet. */
function begun(coverage: PortfolioRow['gsc_coverage']): string | null {
  const { coveredFrom, dataThrough } = coverage ?? {};
  // Both ends count, hence 27 and not 28. With data through 28 Jan the limit is 1 Jan: a start on
  // 1 Jan is enough and gives null, a start on 2 Jan gives the sentence. The days are compared as
  // text, so they must be written year first.
  if (!coveredFrom || !dataThrough || coveredFrom <= addDays(dataThrough, -27)) return null;
  return `Its figures begin on ${plainDate(coveredFrom)}, and 28 days are needed`;
}

export function ChangeCell({ row }: { row: PortfolioRow }) {
  const { gsc_clicks_28d: current, gsc_clicks_prev_28d: previous } = row;
  const change = formatDeltaPct(current, previous);
  if (change === null) {
    const missing = current === null ? 'Current 28-day total' : 'Previous 28-day baseline';
    return <NullValue reason={`${missing} unavailable`} />;
  }
  // A tone other than "pass" or "fail" is shown muted.
  const look = change.tone === 'pass' ? 'up' : change.tone === 'fail' ? 'down' : 'muted';
  return <span className={look}>{change.text}</span>;
}
