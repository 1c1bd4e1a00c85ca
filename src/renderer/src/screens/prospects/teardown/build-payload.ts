import type { BridgeInput } from '#bridge/bridge-types.ts';
import { validateCoordinates } from '#shared/validate-coordinates.ts';
import type { TeardownValues } from './teardown-values.ts';

/** Map tiles end there, and the provider's map with them. */
const MAX_LATITUDE = 85;

/** What the service is asked to price. Throws a sentence for the owner when the form can't be priced. */
export function buildPayload(values: TeardownValues, includePaid: boolean): BridgeInput<'prospect.audit'> {
  const businessName = values.businessName.trim();
  return {
    url: values.website.trim(),
    ...(businessName && { businessName }),
    trade: values.trade.trim(),
    locality: values.suburb.trim(),
    mode: values.mode,
    dryRun: true,
    gridSize: values.gridSize,
    ...(includePaid ? mapsArea(values) : { freeOnly: true }),
  };
}

/** Nothing without a centre: there is then no map grid. */
function mapsArea({ latitude, longitude, radius }: TeardownValues) {
  const filled = [latitude, longitude].filter((text) => text.trim() !== '').length;
  if (filled === 0) return {};
  if (filled === 1) throw new Error('Enter both coordinates or clear both fields to skip Maps.');
  const [centerLat, centerLng, radiusKm] = [Number(latitude), Number(longitude), Number(radius)];
  const problem = validateCoordinates(centerLat, centerLng);
  if (problem) throw new Error(problem);
  if (Math.abs(centerLat) > MAX_LATITUDE) throw new Error('Maps grids need a latitude between -85 and 85.');
  if (!isMapsRadius(radiusKm)) throw new Error('Enter a Maps radius between 1 and 80 km.');
  return { centerLat, centerLng, radiusKm };
}

export function isMapsRadius(km: number): boolean {
  return km >= 1 && km <= 80;
}
