/*
 * Describes one pin: where it is, how the site ranked there, which competitors were stored for it
 * and how the review counts compare. Without a pin it only asks for one. Otherwise the heading
 * prefers the name of the locality over the row and column, and competitors get a place before
 * they go to the table. Values that aren't known are shown with a reason and never as zero.
 */
import { MapPin } from 'lucide-react';
import type { ReactNode } from 'react';
import type { GeoGridPin } from '#bridge/calls/geo-grid-calls.ts';
import type { Locality } from '#shared/localities/au-localities.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { type Column, Table } from '../../../../components/pieces/table.tsx';
import styles from './pin-inspector.module.css';
import { formatDistanceBearing, pinVisual } from './radar-geometry.ts';
import { reviewGap } from './review-gap.ts';

interface PinInspectorProps {
  pin: GeoGridPin | undefined;
  locality: Locality | null;
  /**
   * Either half may be null when the centre isn't known; the heading then goes without distance
   * and direction if none can be given.
   */
  center: { lat: number | null; lng: number | null };
}

/**
 * The stored competitor plus the number shown in the first column, which is always filled in.
 */
type Competitor = GeoGridPin['top3Competitors'][number] & { place: number };

const COLUMNS: readonly Column<Competitor>[] = [
  { id: 'place', heading: '#', width: 32, cell: ({ place }) => place },
  {
    id: 'name',
    heading: 'Competitor',
    least: 100,
    // Falls back from title to domain and then to a general word, so a row never lacks a name.
    cell: ({ title, domain }) => <span className="clip">{title ?? domain ?? 'Competitor'}</span>,
  },
  {
    id: 'rating',
    heading: 'Rating',
    figure: true,
    width: 72,
    cell: ({ rating }) => (rating === null ? <NullValue reason="No rating" /> : `${rating.toFixed(1)} ★`),
  },
  {
    id: 'reviews',
    heading: 'Reviews',
    figure: true,
    width: 72,
    // Only a missing count is replaced; a count of 0 is shown as 0.
    cell: ({ reviews }) => reviews ?? <NullValue reason="No review count" />,
  },
];

/** What somebody saw who searched at the selected point. */
export function PinInspector({ pin, locality, center }: PinInspectorProps) {
  if (!pin) {
    return (
      <section>
        <Heading>Select a grid pin</Heading>
        <p className="muted">Click any pin on the radar to inspect Top-3 local pack competitors.</p>
      </section>
    );
  }
  const { row, col, lat, lng, rankPos, matchedUrl, top3Competitors } = pin;
  // Rows and columns are stored from 0 and shown from 1, so row 0, column 3 reads "Pin (1, 4)".
  const place = `Pin (${row + 1}, ${col + 1})`;
  const where = locality ? `${locality.name} (${locality.state} ${locality.postcode})` : place;
  const away = formatDistanceBearing(lat, lng, center.lat, center.lng);
  // A stored position wins; without one the order in the list counts, so the first gets 1. Places
  // may therefore repeat, which is why the table takes the index of the object as key and not the
  // place.
  const rivals = top3Competitors.map((each, index) => ({ ...each, place: each.position ?? index + 1 }));
  return (
    <section>
      <Heading
        end={
          rankPos === null ? (
            <NullValue reason="Not in Top 20 at this coordinate" />
          ) : (
            <StatusBadge tone={pinVisual(rankPos).tone} label={`Rank #${rankPos}`} />
          )
        }
      >
        {away ? `${where} · ${away}` : where}
      </Heading>
      <p className={`mono muted ${styles.place}`}>
        {place} · {lat.toFixed(4)}, {lng.toFixed(4)}
        {matchedUrl && ` · ${matchedUrl}`}
      </p>
      <div className={styles.halves}>
        {rivals.length === 0 ? (
          <p className="muted">No competitor snapshot stored for this pin.</p>
        ) : (
          <Table
            label="Top three competitors at this pin"
            density="tight"
            columns={COLUMNS}
            rows={rivals}
            rowKey={(rival) => String(rivals.indexOf(rival))}
          />
        )}
        <ReviewGap pin={pin} />
      </div>
    </section>
  );
}

/**
 * Shared by the empty and the filled state; the end slot holds the rank and is left out when there
 * is no pin.
 */
function Heading({ children, end }: { children: ReactNode; end?: ReactNode }) {
  return (
    <header className={styles.head}>
      <MapPin />
      <h3 className="head clip">{children}</h3>
      {end}
    </header>
  );
}

/**
 * Writes both counts as text and draws them as bars. The bars are hidden from screen readers,
 * since the text already says the same.
 */
function ReviewGap({ pin }: { pin: GeoGridPin }) {
  // One scale serves both bars, so their lengths can be compared. With 40 against 78 on a scale of
  // 78, the widths are about 51% and 100%.
  const { own, rivals, scale } = reviewGap(pin);
  const bars = [
    { name: 'Own site', value: own, reason: 'Own review count not recorded' },
    { name: 'Top-3 avg', value: rivals, reason: 'Competitor review counts not recorded' },
  ];
  // The order of the bars decides which count is which: own first, then the rivals. Zero is
  // printed as a number, only null as unknown.
  const [ownCount, rivalCount] = bars.map(({ value, reason }) =>
    value === null ? <NullValue key={reason} reason={reason} /> : <b key={reason}>{value}</b>,
  );
  return (
    <div className={styles.gap}>
      <p className="small">
        <span className="muted">Review-Gap Comparison (Own vs Top-3 Avg)</span>
        <span className="num">
          Own: {ownCount} · Top-3 Avg: {rivalCount}
        </span>
      </p>
      {bars.map(({ name, value, reason }) => (
        <div key={name} className={styles.bar} aria-hidden="true">
          <span>{name}</span>
          {value === null ? (
            <span data-unknown="" data-tip={reason} />
          ) : (
            <span>
              <i style={{ width: `${Math.min(100, (value / scale) * 100)}%` }} />
            </span>
          )}
        </div>
      ))}
    </div>
  );
}
