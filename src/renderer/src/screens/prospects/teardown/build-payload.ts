import type { BridgeInput } from '#bridge/bridge-types.ts';
import { validateGridArea } from '#shared/validate-grid-area.ts';
import type { TeardownValues } from './teardown-values.ts';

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
  const problem = validateGridArea(centerLat, centerLng, radiusKm);
  if (problem) throw new Error(problem.text);
  return { centerLat, centerLng, radiusKm };
}
