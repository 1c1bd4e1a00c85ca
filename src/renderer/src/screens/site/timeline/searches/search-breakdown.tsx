/*
 * Shows how Search Console clicks split by kind of search over the range kept in the workspace.
 * One timeline query feeds everything: the coverage note, the totals in the header, the note on
 * classification and the shares. ClickTotals sets the clicks of the whole property beside those
 * that could be attributed to queries, with a reason for each number that is missing.
 */
import type { SiteTimeline } from '#bridge/records/site-timeline.ts';
import { scopeLabel } from '#shared/history/history-metrics.ts';
import { inWords } from '../../../../bridge/in-words.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { tip } from '../../../../components/pieces/tip.ts';
import { useUsualHeight } from '../../../../components/pieces/use-usual-height.ts';
import { ProvenancePopover } from '../../../../components/provenance/provenance-popover.tsx';
import { useTimeline } from '../../../../components/site/site-queries.ts';
import { LensError } from '../../lens-error.tsx';
import type { LensProps } from '../../lenses.ts';
import { useWorkspace } from '../../workspace.ts';
import { ClickShares } from './click-shares.tsx';
import styles from './search-breakdown.module.css';
import { SegmentClassificationNote } from './segment-classification-note.tsx';

/** How the clicks of the chart's days split by what people searched for. */
export function SearchBreakdown({ siteUid }: LensProps) {
  // The range is read from the workspace and not held here, so the query follows when it changes
  // there.
  const { data, error, loading, reload } = useTimeline(siteUid, useWorkspace().kept.range);
  // The empty object lets both names be undefined until there is data, and the parts that use them
  // are then left out.
  const { coverageLabel: coverage, stoppedReason } = data?.reconciliation ?? {};
  // A day with 0 clicks is known and counts; only null marks one that isn't. Clicks of 4, 0 and
  // null make 2 days.
  const knownDays = data?.dailySeries.filter(({ gscClicks }) => gscClicks !== null).length ?? 0;
  // The last argument is true once there is data or loading has ended, and stays true while data
  // at hand is loaded anew.
  const place = useUsualHeight<HTMLElement>('search breakdown', 130, data !== undefined || !loading);
  // In the body an error comes before the segments, even if data is still there. The loading text
  // appears only without data, so a reload doesn't blank the shares, and an empty list of segments
  // gets its own line.
  return (
    <Section
      {...place}
      title="Search Console clicks by kind of search"
      aria-label="Search breakdown"
      note={
        coverage && (
          <span {...tip('Coverage across the full Search Console history for this property')}>
            Full history · {coverage}
          </span>
        )
      }
      actions={
        <span className="small muted num">
          <ProvenancePopover provenance={data?.provenance} title="How the click totals add up">
            {data?.filterScope && `${scopeLabel(data.filterScope)} · `}
            {knownDays > 0 && `${plural(knownDays, 'day')} · `}
            <ClickTotals totals={data?.reconciliation} isShared={data?.whoseSearches !== undefined} />
          </ProvenancePopover>
        </span>
      }
    >
      {stoppedReason && <p className={`${styles.stopped} small caution`}>{stoppedReason}</p>}
      {data && (
        <SegmentClassificationNote siteUid={data.siteUid} classification={data.segmentClassification} />
      )}
      {error ? (
        <LensError what="the Search Console segments" message={inWords(error)} onRetry={reload} />
      ) : loading && !data ? (
        <p className={`${styles.loading} muted`} aria-busy="true">
          Loading segments…
        </p>
      ) : data?.segments.length ? (
        <ClickShares segments={data.segments} />
      ) : (
        <p className="muted">No segmented GSC queries recorded yet for this window.</p>
      )}
    </Section>
  );
}

interface ClickTotalsProps {
  /**
   * Undefined until the timeline is there; each of the three figures then shows its reason.
   */
  totals: SiteTimeline['reconciliation'] | undefined;
  /** They count other sites too. */
  isShared: boolean;
}

function ClickTotals({ totals, isShared }: ClickTotalsProps) {
  // A total of 0 is a number and gets printed. Only a missing one gives the reason, so that
  // unknown isn't read as no clicks.
  const figure = (value: number | null | undefined, reason: string) =>
    typeof value === 'number' ? formatInt(value) : <NullValue reason={reason} />;
  return (
    <span>
      {isShared ? 'Whole-property' : 'Whole-site'} total:{' '}
      {figure(totals?.propertyAnchorClicks, 'No property total for this range')} · Attributed:{' '}
      {figure(totals?.attributedQueryClicks, 'No query rows for this range')} · Unattributed:{' '}
      {figure(totals?.unattributedClicks, 'Needs both the property total and query rows')}
    </span>
  );
}
