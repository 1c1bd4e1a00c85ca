/** The first problem with a pair of coordinates; null when there is such a place. */
export function validateCoordinates(lat: number, lng: number): string | null {
  if (!Number.isFinite(lat) || !Number.isFinite(lng)) return 'Latitude and longitude must be numbers.';
  if (Math.abs(lat) > 90) return `Latitude must be between -90 and 90 (got ${lat}).`;
  if (Math.abs(lng) > 180) return `Longitude must be between -180 and 180 (got ${lng}).`;
  return lat === 0 && lng === 0 ? '0, 0 is in the Atlantic Ocean. Check the coordinates.' : null;
}
