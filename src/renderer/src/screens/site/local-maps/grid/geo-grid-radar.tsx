/*
 * Puts the stored grid on a radar map, with a legend, a slider for the week, details of the
 * selected pin and the rank chart beside it. The snapshot comes in from the caller, and a new date
 * or query is only reported back, never loaded here. Kept here are the overlay switch, the
 * selected pin and the pin pointed at, the last two tied to the grid they were set for. Placed
 * pins feed the suburbs, and the suburbs in turn are the list in which the locality of a pin is
 * looked up.
 */
import { Compass, Layers } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { GeoGridSnapshot } from '#bridge/calls/geo-grid-calls.ts';
import { AU_LOCALITIES, type Locality } from '#shared/localities/au-localities.ts';
import { findLocalityForCoord } from '#shared/localities/find-locality.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { formatPosition, nullText } from '../../../../components/format/figures.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { Button } from '../../../../components/pieces/button.tsx';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { SelectField } from '../../../../components/pieces/select-field.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { BumpChart } from './bump-chart.tsx';
import styles from './geo-grid-radar.module.css';
import { PinInspector } from './pin-inspector.tsx';
import { type PlacedPin, placePins, suburbsAround } from './radar-geometry.ts';
import { RadarMap } from './radar-map.tsx';

interface GeoGridRadarProps {
  snapshot: GeoGridSnapshot;
  /**
   * Gets an entry of the available dates on each move of the slider; the slider shows the new week
   * once a snapshot with that selected date is passed in.
   */
  onSelectDate: (date: string) => void;
  onSelectQuery: (query: string) => void;
}

/**
 * The tone colours the swatch and serves as its key, so each may occur only once.
 */
const KEY = [
  ['pass', '1–3'],
  ['warn', '4–10'],
  ['fail', '11–20'],
  ['neutral', 'Absent'],
] as const;

/** One stored map grid: where the site stood at each point around the business, and who stood above it. */
export function GeoGridRadar({ snapshot, onSelectDate, onSelectQuery }: GeoGridRadarProps) {
  const { gridSize, radiusKm, centerLat, centerLng, pins, top3HitCount, totalPins, avgRank } = snapshot;
  const { availableDates, availableQueries, selectedDate, selectedQuery } = snapshot;
  // Switching this off empties the list of suburbs, which removes more than the shapes: the pin
  // details then have no localities to look in.
  const [hasOverlay, setOverlay] = useState(true);
  // The middle is selected anew for another search, and for a grid of another size.
  const grid = `${pins.length} ${selectedQuery}`;
  // For 49 pins the start is floor(24.5) = 24, the middle entry. The grid is stored with the
  // index, so that a choice made on another grid can be recognised. The date is no part of it, so
  // the same pin stays selected while the user moves through the weeks.
  const [chosen, setChosen] = useState({ grid, index: Math.floor(pins.length / 2) });
  // The map reports hovering as a function from the former index to the next one. That function is
  // given null when the former index belongs to another grid.
  const [pointedAt, setPointedAt] = useState<{ grid: string; index: number | null }>({ grid, index: null });
  // A stale choice is passed over while rendering, without an effect that resets it, so an index
  // from the old grid is never used on the new one.
  const selected = chosen.grid === grid ? chosen.index : Math.floor(pins.length / 2);
  // While a pin is pointed at, its locality is the active one on the map; otherwise that of the
  // selected pin is. The inspector keeps to the selected pin.
  const hovered = pointedAt.grid === grid ? pointedAt.index : null;

  // Keeps the same array while the grid is unchanged. The suburbs depend on it, so a new array at
  // every render would have them worked out again at each pointer move.
  const placed = useMemo(
    () => placePins({ pins, gridSize, centerLat, centerLng, radiusKm }),
    [pins, gridSize, centerLat, centerLng, radiusKm],
  );
  // The placed pins are passed along because the names of suburbs have to keep clear of them.
  const suburbs = useMemo(
    () => (hasOverlay ? suburbsAround(AU_LOCALITIES, { centerLat, centerLng, radiusKm }, placed) : []),
    [hasOverlay, centerLat, centerLng, radiusKm, placed],
  );
  const around = useMemo(() => suburbs.map(({ locality }) => locality), [suburbs]);
  // Undefined for a grid without pins, in which case the inspector asks for a selection.
  const pin = placed[selected];
  // A missing or unlisted date gives -1, which is raised to 0, so the slider then stands at the
  // first available date.
  const week = Math.max(0, availableDates.indexOf(selectedDate ?? ''));

  return (
    <>
      {snapshot.isSabHiddenAddress && (
        <Banner tone="warn" role="note">
          <b>Service Area Business (Hidden Address):</b> Google suppresses proximity ranking at pins distant
          from the hidden verification postcode. Treat outer-ring ranks as directional coverage signals.
        </Banner>
      )}
      <Section
        icon={Compass}
        title={`Offline ${gridSize}×${gridSize} Coordinate-Radar Geo-Grid`}
        note={
          <div className={styles.facts}>
            <StatusBadge
              tone={top3HitCount ? 'pass' : 'neutral'}
              icon="none"
              label={`${nullText(top3HitCount)} / ${totalPins} Top-3`}
            />
            <span className="small num">
              Avg rank:{' '}
              {avgRank === null ? (
                <NullValue reason="No pin ranked in the top 20" />
              ) : (
                `#${formatPosition(avgRank)}`
              )}{' '}
              · Radius {radiusKm} km
            </span>
          </div>
        }
        actions={
          <>
            {availableQueries.length > 0 && (
              <SelectField
                layout="bare"
                label="Geo-grid query"
                options={availableQueries.map((query) => ({ value: query, label: query }))}
                value={selectedQuery ?? ''}
                onChange={onSelectQuery}
              />
            )}
            <span className={styles.overlay}>
              <Button
                size="small"
                icon={Layers}
                aria-pressed={hasOverlay}
                data-offline-ok=""
                tip="Toggle bundled offline ABS ASGS Australian locality boundaries (CC BY 4.0)"
                onClick={() => setOverlay(!hasOverlay)}
              >
                AU Local Pack {hasOverlay ? 'On' : 'Off'}
              </Button>
            </span>
          </>
        }
      >
        <div className={styles.body}>
          <div className={styles.map}>
            <RadarMap
              gridSize={gridSize}
              radiusKm={radiusKm}
              top3HitCount={top3HitCount}
              totalPins={totalPins}
              suburbs={suburbs}
              selected={selected}
              pins={placed}
              activeCode={localityOf(placed[hovered ?? selected], around)?.code}
              onSelect={(index) => setChosen({ grid, index })}
              onHover={(change) =>
                setPointedAt((before) => ({
                  grid,
                  index: change(before.grid === grid ? before.index : null),
                }))
              }
            />
            <p className={styles.key}>
              {KEY.map(([tone, ranks]) => (
                <span key={tone}>
                  <i data-tone={tone} />
                  {ranks}
                </span>
              ))}
              {suburbs.length > 0 && (
                <span className="muted">Boundaries: ABS ASGS (CC BY 4.0) · Offline</span>
              )}
            </p>
            {availableDates.length > 0 && (
              <div className={styles.weeks}>
                <p>
                  <span className="muted">Weekly Snapshot Scrubber</span>
                  <b className="strong num">{formatCalendarDate(selectedDate ?? availableDates[0])}</b>
                </p>
                <input
                  type="range"
                  aria-label="Scrub geo-grid snapshot week"
                  aria-valuetext={formatCalendarDate(availableDates[week])}
                  min={0}
                  max={availableDates.length - 1}
                  value={week}
                  onChange={(event) => onSelectDate(availableDates[event.target.valueAsNumber]!)}
                />
              </div>
            )}
          </div>
          <div className={styles.side}>
            <PinInspector
              pin={pin?.pin}
              locality={localityOf(pin, around)}
              center={{ lat: centerLat, lng: centerLng }}
            />
            <BumpChart history={snapshot.competitorHistory} />
          </div>
        </div>
      </Section>
    </>
  );
}

/**
 * Looks only among the given localities, those around the grid, and gives null without a pin.
 */
function localityOf(placed: PlacedPin | undefined, around: readonly Locality[]): Locality | null {
  return placed ? findLocalityForCoord(placed.pin.lat, placed.pin.lng, around) : null;
}
