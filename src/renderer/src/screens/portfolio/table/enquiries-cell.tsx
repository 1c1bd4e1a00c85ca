/*
 * Picks between two sources for one column: lead receipts where a site has them, otherwise raw GA4
 * events. The two are never added up, and raw events are titled as unverified. Both open a popover
 * whose provenance shows no paid cost.
 */
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import type { Provenance } from '#bridge/records/provenance.ts';
import { formatInt, nullText } from '../../../components/format/figures.ts';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { ProvenancePopover } from '../../../components/provenance/provenance-popover.tsx';
import { freeOf } from './free-of.ts';
import { SharedMark } from './shared-mark.tsx';
import styles from './sites-table.module.css';

interface EnquiriesCellProps {
  /**
   * Also supplies the site's name, its provenance and the flags that choose the source.
   */
  row: PortfolioRow;
  /** Other sites have verified enquiries in this column. */
  isBesideVerified: boolean;
}

/** Enquiries that the site itself counted, or else what Analytics took for one. */
export function EnquiriesCell({ row, isBesideVerified }: EnquiriesCellProps) {
  const { name, ga4_key_events_raw_28d: events } = row;
  // The flag decides, not the figure. A site with receipts but no count yet shows as pending and
  // doesn't fall back to its GA4 events.
  if (row.has_lead_receipts) return <VerifiedEnquiries row={row} />;
  if (events === null) {
    // Tells a connected site with gaps in its days from one that has nothing connected.
    const reason = row.has_ga4
      ? 'GA4 has no figures for some of the last 28 days'
      : 'GA4 / lead receipts not connected';
    return <NullValue reason={reason} />;
  }
  return (
    <ProvenancePopover
      provenance={freeOf(row.provenance, row.whoseVisits)}
      title="GA4 Raw Events (Unverified)"
      triggerLabel={`${formatInt(events)} GA4 raw events (unverified) in 28 days, ${name}`}
    >
      {formatInt(events)}
      {isBesideVerified && <span className={styles.beside}>raw</span>}
      {row.whoseVisits && <SharedMark />}
    </ProvenancePopover>
  );
}

/**
 * The count and the won part are handled apart: an unknown count still leaves the popover usable,
 * and "won" is added only above zero, so 5 enquiries with 2 won reads "5 (2 won)".
 */
function VerifiedEnquiries({ row }: { row: PortfolioRow }) {
  const { name, verified_enquiries_28d: enquiries, verified_won_28d: won } = row;
  return (
    <ProvenancePopover
      provenance={receipts(row)}
      title={`${name} — Verified Enquiries (28d)`}
      triggerLabel={`${nullText(enquiries, formatInt)} verified enquiries in 28 days, ${name}`}
    >
      {enquiries === null ? (
        <NullValue reason="Verified enquiries not reported for this site yet" kind="pending" />
      ) : (
        <span className="up">{formatInt(enquiries)}</span>
      )}
      {won !== null && won > 0 && <span className={styles.beside}>({formatInt(won)} won)</span>}
    </ProvenancePopover>
  );
}

/**
 * Builds a provenance of its own, because the row's describes other checks. Only the time of
 * observation is carried over, or null without one.
 */
function receipts(row: PortfolioRow): Provenance {
  const { verified_won_28d: won, verified_pending_28d: pending, verified_lost_28d: lost } = row;
  // True only if all three are null. One known number, even 0, is enough to list them all.
  const isUnknown = won === null && pending === null && lost === null;
  return {
    source: 'lead_receipts',
    observedAt: row.provenance?.observedAt ?? null,
    paidMicros: 0,
    note: isUnknown
      ? 'Won, pending and lost enquiries are listed in Settings, under Enquiries.'
      : `Won: ${nullText(won)} · Pending: ${nullText(pending)} · Lost: ${nullText(lost)}`,
  };
}
