import { formatCalendarDate } from '../format/dates.ts';
import type { ChartScales } from './chart-scales.ts';
import styles from './marks.module.css';
import { type AlertMarker, alertMarkerTitle, alertTableRows } from './timeline-alerts.ts';

interface GlyphProps {
  x: number;
  y: number;
}

/** Told apart from a recovery by its shape: solid, where that is open. */
export function AlertGlyph({ x, y }: GlyphProps) {
  return <path className={styles.alert} d={`M${x - 5} ${y - 4}H${x + 5}L${x} ${y + 5}Z`} />;
}

export function RecoveryGlyph({ x, y }: GlyphProps) {
  return (
    <g className={styles.recovery}>
      <circle cx={x} cy={y} r={4.75} />
      <path d={`M${x - 2.4} ${y + 0.1}L${x - 0.6} ${y + 1.9}L${x + 2.5} ${y - 1.7}`} />
    </g>
  );
}

interface AlertMarkersProps {
  markers: readonly AlertMarker[];
  xForDate: ChartScales['xForDate'];
  y: number;
}

export function AlertMarkers({ markers, xForDate, y }: AlertMarkersProps) {
  const isShared = ({ date }: AlertMarker) => markers.filter((other) => other.date === date).length > 1;
  return markers.map((marker) => {
    const isAlert = marker.kind === 'alert';
    const Glyph = isAlert ? AlertGlyph : RecoveryGlyph;
    const shift = isShared(marker) ? (isAlert ? -5.5 : 5.5) : 0;
    return (
      <g key={`${marker.date} ${marker.kind}`}>
        <title>{alertMarkerTitle(marker)}</title>
        <Glyph x={xForDate(marker.date) + shift} y={y} />
      </g>
    );
  });
}

export function AlertLegend({ markers }: { markers: readonly AlertMarker[] }) {
  const has = (kind: AlertMarker['kind']) => markers.some((marker) => marker.kind === kind);
  return (
    <>
      {has('alert') && (
        <li>
          <svg width={12} height={12} aria-hidden="true">
            <AlertGlyph x={6} y={6} />
          </svg>
          Alert
        </li>
      )}
      {has('recovery') && (
        <li>
          <svg width={12} height={12} aria-hidden="true">
            <RecoveryGlyph x={6} y={6} />
          </svg>
          Recovered (site back up)
        </li>
      )}
    </>
  );
}

/** What the drawn marks say, for those who can't see them. */
export function AlertsTable({ markers }: { markers: readonly AlertMarker[] }) {
  const rows = alertTableRows(markers);
  if (rows.length === 0) return null;
  return (
    <div className="unseen">
      <table>
        <caption>Alerts and recoveries in this window</caption>
        <thead>
          <tr>
            <th scope="col">Date</th>
            <th scope="col">Time</th>
            <th scope="col">Event</th>
            <th scope="col">What happened</th>
          </tr>
        </thead>
        <tbody>
          {rows.map(({ date, time, event, text }, index) => (
            <tr key={index}>
              <th scope="row">{formatCalendarDate(date)}</th>
              <td>{time}</td>
              <td>{event}</td>
              <td>{text}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
