import type { SiteLocationSettings } from '#bridge/calls/places-calls.ts';
import type { SiteLocation } from '#shared/daemon-registry/outputs/site-locations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';
import { given } from './given.ts';

const STREET_ADDRESS = 'street_address';

/** The places of a business, with what the window shows beside them: its address and where searches are made from. */
export function locationHandlers(daemon: Daemon) {
  return {
    'locations.list': ({ siteUid }) => readLocationSettings(daemon, siteUid),
    'locations.save': async ({
      siteUid,
      id,
      radiusKm,
      streetAddress,
      locationCode,
      languageCode,
      ...place
    }) => {
      const before = await readLocationSettings(daemon, siteUid);
      if (id !== undefined) assertLocation(before, id);
      // The place comes last: should one of the others fail, trying again adds no second place.
      if (locationCode !== undefined || languageCode !== undefined) {
        const searchedFrom = given({ defaultLocationCode: locationCode, languageCode });
        await daemon.call('sites.update', { siteUid, ...searchedFrom });
      }
      // An address that was only shown is no more certain for it.
      if (streetAddress && streetAddress !== before.streetAddress) {
        await daemon.call('facts.upsert', {
          siteUid,
          factKey: STREET_ADDRESS,
          value: streetAddress,
          sourceKind: 'owner_confirmed',
          sourceRef: null,
        });
      }
      await daemon.call('locations.upsert', {
        ...place,
        ...given({ id }),
        siteUid,
        gridRadiusKm: radiusKm,
        active: true,
      });
      return readLocationSettings(daemon, siteUid);
    },
    'locations.delete': async ({ siteUid, id }) => {
      assertLocation(await readLocationSettings(daemon, siteUid), id);
      await daemon.call('locations.delete', { id });
      return readLocationSettings(daemon, siteUid);
    },
  } satisfies Partial<AppHandlers>;
}

/** The service goes by a place's id alone, so this is what keeps one site's screen off another site's places. */
function assertLocation({ locations }: SiteLocationSettings, id: string): void {
  if (locations.some((location) => location.id === id)) return;
  throw new AppError('not_found', 'That location is not on this site.');
}

async function readLocationSettings(daemon: Daemon, siteUid: string): Promise<SiteLocationSettings> {
  const [{ locations }, { site }, { facts }] = await Promise.all([
    daemon.call('locations.list', { siteUid }),
    daemon.call('sites.get', { siteUid }),
    daemon.call('facts.list', { siteUid }),
  ]);
  const address = facts.find((fact) => fact.fact_key === STREET_ADDRESS);
  return {
    siteUid,
    locations: locations.map(toLocation),
    streetAddress: address ? parseFactText(address.value_json) : null,
    locationCode: site.default_location_code,
    languageCode: site.language_code,
  };
}

function toLocation(location: SiteLocation): SiteLocationSettings['locations'][number] {
  return {
    id: location.id,
    siteUid: location.site_uid,
    label: location.label,
    centerLat: location.center_lat,
    centerLng: location.center_lng,
    radiusKm: location.grid_radius_km,
    gridSize: location.grid_size === 7 ? 7 : 5,
    isSabHiddenAddress: location.is_sab_hidden_address !== 0,
    active: location.active !== 0,
  };
}

/** The text of a fact, which may be stored as a text, as a record that holds one, or from an older time as it was typed. */
export function parseFactText(valueJson: string): string | null {
  const stored = parseJson(valueJson);
  const value = stored === undefined ? valueJson : stored;
  const text = typeof value === 'string' ? value : (value as { text?: unknown } | null)?.text;
  return (typeof text === 'string' && text.trim()) || null;
}
