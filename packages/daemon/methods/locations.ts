import { listSiteLocations } from '#engine/storage/workspace/site-locations.ts';
import type { Handlers } from '../server/handler.ts';
import { roomInAnswer } from '../server/record-size.ts';
import { deleteLocation, saveLocation } from '../sites/locations.ts';
import { requireSite } from '../sites/require-site.ts';

export const locationHandlers = {
  'locations.list': ({ siteUid, activeOnly }, { stores: { workspace } }) => {
    requireSite(workspace, { siteUid });
    return { locations: listSiteLocations(workspace, siteUid, activeOnly).filter(roomInAnswer()) };
  },
  'locations.upsert': (input, service) => ({ location: saveLocation(service, input) }),
  'locations.delete': ({ id }, service) => ({ deleted: deleteLocation(service, id) }),
} satisfies Partial<Handlers>;
