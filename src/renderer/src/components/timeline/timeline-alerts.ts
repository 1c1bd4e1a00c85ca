import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { formatCalendarDate, localCalendarDay } from '../format/dates.ts';

/** What the chart reads of an alert's event. */
export interface ChartAlertEvent {
  event: string;
  at: string;
  kind: string;
  summary: string;
}

type AlertMarkerKind = 'alert' | 'recovery';

/** All that began, or all that recovered, on one day. */
export interface AlertMarker {
  date: string;
  kind: AlertMarkerKind;
  /** In the order of time */
  events: ChartAlertEvent[];
}

export interface AlertTableRow {
  date: string;
  time: string;
  event: string;
  text: string;
}

const HEADS: Readonly<Record<AlertMarkerKind, string>> = { alert: 'Alert', recovery: 'Recovered' };

/** Null for what gets no mark: an alert that grew worse, or that went quiet. */
export function chartAlertKind({ event }: ChartAlertEvent): AlertMarkerKind | null {
  if (event === 'opened' || event === 'returned') return 'alert';
  return event === 'recovered' ? 'recovery' : null;
}

/** The day on this computer's clock. */
export function alertEventDay(at: string): string | null {
  const instant = new Date(at);
  return Number.isNaN(instant.getTime()) ? null : localCalendarDay(instant);
}

export function alertEventTime(at: string): string {
  const instant = new Date(at);
  return [instant.getHours(), instant.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':');
}

export function alertEventText({ kind, summary }: ChartAlertEvent): string {
  const label = Object.hasOwn(INBOX_KINDS, kind)
    ? INBOX_KINDS[kind as keyof typeof INBOX_KINDS].label
    : 'Alert';
  return `${label}: ${summary}`;
}

export function chartAlertMarkers(
  events: readonly ChartAlertEvent[],
  inDomain: (day: string) => boolean,
): AlertMarker[] {
  const markers = new Map<string, AlertMarker>();
  for (const event of events) {
    const kind = chartAlertKind(event);
    const date = alertEventDay(event.at);
    if (!kind || !date || !inDomain(date)) continue;
    const key = `${date} ${kind}`;
    const marker = markers.get(key) ?? { date, kind, events: [] };
    marker.events.push(event);
    markers.set(key, marker);
  }
  for (const { events: ofDay } of markers.values()) ofDay.sort((a, b) => compareText(a.at, b.at));
  // On one day the alert comes before the recovery, as their names do in the alphabet.
  return [...markers].sort(([a], [b]) => compareText(a, b)).map(([, marker]) => marker);
}

export function alertTableRows(markers: readonly AlertMarker[]): AlertTableRow[] {
  return markers
    .flatMap(({ date, kind, events }) => events.map((event) => ({ date, kind, event })))
    .sort((a, b) => compareText(a.event.at, b.event.at))
    .map(({ date, kind, event }) => ({
      date,
      time: alertEventTime(event.at),
      event: HEADS[kind],
      text: alertEventText(event),
    }));
}

export function alertMarkerTitle({ date, kind, events }: AlertMarker): string {
  return events
    .map(
      (event) =>
        `${HEADS[kind]}, ${formatCalendarDate(date)} ${alertEventTime(event.at)}: ${alertEventText(event)}`,
    )
    .join('\n');
}

function compareText(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0;
}
