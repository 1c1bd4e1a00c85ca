import { normalizeKeyword } from '#shared/canonical-text.ts';

export interface GridLayout {
  centerLat: number;
  centerLng: number;
  gridSize: 5 | 7;
  radiusKm: number;
}

/** Finds a point of a grid again at its next check, and keeps apart the grids of one day. */
export function pinKey(
  siteUid: string,
  keyword: string,
  { layout, row, col }: { layout: string; row: number; col: number },
): string {
  return `grid_${siteUid}_${normalizeKeyword(keyword)}_${layout}_${row}_${col}`;
}

export function layoutName({ centerLat, centerLng, gridSize, radiusKm }: GridLayout): string {
  return `${centerLat},${centerLng}_${gridSize}x${gridSize}_${radiusKm}km`;
}

/** The layout that a point belongs to. Null for one that is tracked no more, or whose key has another form. */
export function layoutInKey(key: string | null): string | null {
  return /_([-\d.]+,[-\d.]+_\dx\d_[\d.]+km)_\d+_\d+$/.exec(key ?? '')?.[1] ?? null;
}
