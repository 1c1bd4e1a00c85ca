import type { GeoGridPin, GeoGridSnapshot } from '#bridge/calls/geo-grid-calls.ts';
import { offsetKm } from '#shared/flat-map.ts';
import type { Locality } from '#shared/localities/au-localities.ts';
import { UNKNOWN } from '../../../../components/format/figures.ts';
import type { StatusTone } from '../../../../components/pieces/status-badge.tsx';

/** The drawing is a square of 420 units. */
export const CENTRE = 210;
export const FRAME = 172;
/** Where the grid's own radius is drawn. */
const MAP = 0.92 * FRAME;
const USUAL_RADIUS_KM = 10;

const MOST_SUBURBS = 96;
const MOST_NAMES = 6;
const LONGEST_NAME = 14;
/** Bearings for the name of a ring, the first that suits best. */
const BEARINGS = [45, 58, 32, 72, 20, 125];
const DIRECTIONS = ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'];

export interface Point {
  x: number;
  y: number;
}

export interface PlacedPin extends Point {
  pin: GeoGridPin;
}

export interface Suburb extends Point {
  locality: Locality;
  /** The outline, as a polygon takes it. */
  outline: string;
  name: string;
  isNamed: boolean;
}

type Layout = Pick<GeoGridSnapshot, 'centerLat' | 'centerLng' | 'radiusKm'>;

/** Where a place lies in the drawing: north is up. */
export function projectToRadar(
  lat: number,
  lng: number,
  centerLat: number,
  centerLng: number,
  radiusKm: number,
  centre = CENTRE,
  mapRadius = MAP,
): Point {
  const { east, north } = offsetKm(lat, lng, centerLat, centerLng);
  const scale = mapRadius / Math.max(radiusKm, 0.5);
  return { x: centre + east * scale, y: centre - north * scale };
}

/** Places the points by their coordinates, or on an even square when nobody knows around what they were laid. */
export function placePins({
  pins,
  gridSize,
  centerLat,
  centerLng,
  radiusKm,
}: Layout & Pick<GeoGridSnapshot, 'pins' | 'gridSize'>): PlacedPin[] {
  const along = (place: number) => CENTRE - 0.85 * MAP + (place / Math.max(gridSize - 1, 1)) * 1.7 * MAP;
  return pins.map((pin) => ({
    pin,
    ...(centerLat === null || centerLng === null
      ? { x: along(pin.col), y: along(pin.row) }
      : projectToRadar(pin.lat, pin.lng, centerLat, centerLng, radiusKm || USUAL_RADIUS_KM)),
  }));
}

/** Three circles around the middle, each named where the fewest pins are in the way. */
export function distanceRings(radiusKm: number, pins: readonly Point[]) {
  const outerKm = radiusKm || USUAL_RADIUS_KM;
  return [0.33, 0.66, 1].map((part) => {
    const radius = part * MAP;
    const spots = BEARINGS.map((degrees) => {
      const angle = (degrees * Math.PI) / 180;
      return { x: CENTRE + radius * Math.sin(angle), y: CENTRE - radius * Math.cos(angle) };
    });
    const room = spots.map((spot) => Math.min(...pins.map((pin) => distance(pin, spot))));
    return {
      radius,
      isOuter: part === 1,
      name: `${part === 1 ? Number(outerKm.toFixed(1)) : (outerKm * part).toFixed(1)} km`,
      spot: spots[room.indexOf(Math.max(...room))]!,
    };
  });
}

/** The suburbs around a grid, nearest first. The nearest that have room for it get a name. */
export function suburbsAround(
  localities: readonly Locality[],
  { centerLat, centerLng, radiusKm: givenKm }: Layout,
  pins: readonly Point[],
): Suburb[] {
  if (centerLat === null || centerLng === null) return [];
  const radiusKm = givenKm || USUAL_RADIUS_KM;
  const project = ([lat, lng]: readonly [number, number]) =>
    projectToRadar(lat, lng, centerLat, centerLng, radiusKm);
  const named: Point[] = [];
  return localities
    .map((locality) => {
      const { east, north } = offsetKm(...locality.center, centerLat, centerLng);
      return { locality, away: Math.hypot(east, north) };
    })
    .filter(({ away }) => away <= 1.45 * radiusKm)
    .sort((a, b) => a.away - b.away)
    .slice(0, MOST_SUBURBS)
    .map(({ locality }) => {
      const at = project(locality.center);
      const name = shortName(locality.name);
      const isNamed = named.length < MOST_NAMES && hasRoom(at, name, pins, named);
      if (isNamed) named.push(at);
      const outline = locality.ring.map(project).map(({ x, y }) => `${x.toFixed(1)},${y.toFixed(1)}`);
      return { ...at, locality, name, isNamed, outline: outline.join(' ') };
    });
}

export function shortName(name: string): string {
  const first = name.split(' - ', 1)[0]!.trim();
  return first.length > LONGEST_NAME ? `${first.slice(0, LONGEST_NAME - 1)}…` : first;
}

function hasRoom(at: Point, name: string, pins: readonly Point[], named: readonly Point[]): boolean {
  const halfWidth = Math.max(20, 2.6 * name.length) + 12;
  return (
    distance(at, { x: CENTRE, y: CENTRE }) <= MAP - 18 &&
    named.every((other) => distance(at, other) >= 64) &&
    pins.every(
      (pin) =>
        distance(at, pin) >= 24 && (Math.abs(pin.x - at.x) >= halfWidth || Math.abs(pin.y - at.y) >= 19),
    )
  );
}

function distance(a: Point, b: Point): number {
  return Math.hypot(a.x - b.x, a.y - b.y);
}

/** "2.5 km NE" of the grid's centre; null when that isn't known. */
export function formatDistanceBearing(
  lat: number,
  lng: number,
  centerLat: number | null,
  centerLng: number | null,
): string | null {
  if (centerLat === null || centerLng === null) return null;
  const { east, north } = offsetKm(lat, lng, centerLat, centerLng);
  const away = Math.hypot(east, north);
  if (away < 0.15) return 'Centre';
  const degrees = ((Math.atan2(east, north) * 180) / Math.PI + 360) % 360;
  return `${away.toFixed(1)} km ${DIRECTIONS[Math.round(degrees / 45) % 8]}`;
}

export function pinVisual(rank: number | null): { label: string; tone: StatusTone } {
  if (rank === null) return { label: UNKNOWN, tone: 'neutral' };
  return { label: String(rank), tone: rank <= 3 ? 'pass' : rank <= 10 ? 'warn' : 'fail' };
}
