/*
 * Renders the body of the inspector, with one component for each kind of entry. The caller picks
 * the component by kind and hands over the hold text it has already worked out, so the freeze line
 * and the caller's button go by the same value. Figures that may be missing are tested on their
 * own and replaced by a short reason, so that a gap is never read as zero.
 */
import type { CannibalisationPair, HealthFinding, QuickWin } from '#bridge/records/site-opportunities.ts';
import { formatDay } from '#shared/timeline/day-numbers.ts';
import { formatClickRange, formatInt, formatPosition } from '../../../../components/format/figures.ts';
import { clickBasisLabel } from '../../../../components/format/labels.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { Term } from '../../../../components/pieces/term-list.tsx';
import { ProvenancePopover } from '../../../../components/provenance/provenance-popover.tsx';
import { targetBand } from '../entries/build-draft.ts';
import { SEVERITY_TONES } from '../lists/findings.tsx';
import styles from './detail-inspector.module.css';

interface QuickWinDetailsProps {
  win: QuickWin;
  /**
   * The words for the freeze, such as Held until with a day, or null when the page may change.
   */
  hold: string | null;
  /**
   * The label that the caller found for the win's segment key, or the key itself while no label is
   * known.
   */
  segment: string;
}

export function QuickWinDetails({ win, hold, segment }: QuickWinDetailsProps) {
  const { query, pageUrl, clicks, impressions, position, searchVolume, provenance } = win;
  const estimate = win.estimatedAdditionalClicks;
  // An empty reason counts as none here, so the dash for a missing volume always has words beside
  // it.
  const noVolume = win.searchVolumeReason || 'DFS no data';
  return (
    <>
      <StatusBadge tone="data" label="US$0 Quick Win · Page refresh" />
      <h3 className="title">{query}</h3>
      <p className="small muted">{pageUrl}</p>
      <dl className={styles.terms}>
        <Term name="Segment">{segment}</Term>
        <Term name="Clicks / Impr">
          {formatInt(clicks)} / {formatInt(impressions)}
        </Term>
        <Term name="Avg Position">
          {position === null ? <Unknown text="Position unavailable" /> : formatPosition(position)}
        </Term>
        <Term name="Est. extra clicks">
          {estimate ? (
            <>
              <b className="strong">{formatClickRange(estimate)}</b> clicks/month at {targetBand(win)}{' '}
              {clickBasisLabel(estimate.basis)}
            </>
          ) : (
            <Unknown text="No click estimate" />
          )}
        </Term>
        <Term name="DFS Volume">
          {searchVolume === null ? (
            <>
              <NullValue reason={noVolume} /> {noVolume}
            </>
          ) : (
            formatInt(searchVolume)
          )}
        </Term>
        <Term name="Page freeze">
          <Freeze hold={hold} />
        </Term>
      </dl>
      <ProvenancePopover provenance={provenance} title="Quick Win Provenance">
        <span className={provenance ? styles.source : 'small muted'}>Inspect source & evidence receipt</span>
      </ProvenancePopover>
    </>
  );
}

interface CannibalisationDetailsProps {
  pair: CannibalisationPair;
  hold: string | null;
}

export function CannibalisationDetails({ pair, hold }: CannibalisationDetailsProps) {
  // The joined list of competing URLs is preferred. When the list is empty the join gives an empty
  // string, and the single competingUrl is shown in its place.
  const { primaryUrl, competingUrl, competingUrls, avgPosition, observedThrough } = pair;
  return (
    <>
      <StatusBadge tone="warn" label="Cannibalisation · consolidation-redirect" />
      <h3 className="title">{pair.query}</h3>
      <p>{pair.recommendation}</p>
      <dl className={styles.terms}>
        <Term name="Primary URL">{primaryUrl}</Term>
        <Term name="Its impressions">
          <Impressions count={pair.primaryImpressions} />
        </Term>
        <Term name="Competing URLs">{competingUrls.join(', ') || competingUrl}</Term>
        <Term name="Their impressions">
          <Impressions count={pair.competingImpressions} />
        </Term>
        <Term name="Avg position">
          {avgPosition === null ? <Unknown text="No impressions" /> : formatPosition(avgPosition)}
        </Term>
        <Term name="Freeze gate">
          <Freeze hold={hold} />
        </Term>
        <Term name="Search Console data">
          {observedThrough ? (
            `through ${formatDay(observedThrough)}`
          ) : (
            <Unknown text="No Search Console data" />
          )}
        </Term>
      </dl>
    </>
  );
}

export function FindingDetails({ finding }: { finding: HealthFinding }) {
  // The url may be missing, as for a finding about the whole site, and its line is then left out.
  // There is no freeze line either, since opportunityHold answers null for each finding.
  const { severity, category, title, detail, url } = finding;
  return (
    <>
      <StatusBadge tone={SEVERITY_TONES[severity]} label={`${category} · ${severity}`} />
      <h3 className="title">{title}</h3>
      <p>{detail}</p>
      {url && <p className="small muted">{url}</p>}
    </>
  );
}

function Impressions({ count }: { count: number | null }) {
  // Compared with null and not merely tested for truth: a count of 0 was measured and has to
  // appear as a figure, while null means that nobody measured it.
  return count === null ? <Unknown text="Not measured for this pair" /> : formatInt(count);
}

function Freeze({ hold }: { hold: string | null }) {
  // The hold is shown as it came, so a new wording in opportunityHold reaches this badge, the
  // button's tip and the tables together.
  return hold ? <StatusBadge tone="warn" icon="freeze" label={hold} /> : 'Clear to edit';
}

/** There is room for the reason itself. */
function Unknown({ text }: { text: string }) {
  return <NullValue label={text} reason={text} />;
}
