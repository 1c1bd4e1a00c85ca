import { listDirectoryProfiles } from '#engine/storage/workspace/directory-profiles.ts';
import { checkDirectories } from '../directories/check-directories.ts';
import { importProfileCsv } from '../local-maps/import-profile-csv.ts';
import { profileSummary } from '../local-maps/profile-summary.ts';
import { siteLocalMaps } from '../local-maps/site-local-maps.ts';
import { syncProfile } from '../local-maps/sync-profile.ts';
import { priceGrid } from '../paid/price/price-grid.ts';
import type { Handlers } from '../server/handler.ts';
import { roomInAnswer } from '../server/record-size.ts';
import { requireSite } from '../sites/require-site.ts';

export const localMapsHandlers = {
  'site.localMaps': ({ siteUid }, { stores }) => siteLocalMaps(stores.workspace, siteUid),
  'geoGrid.snapshot': (input, { storeWork }) => storeWork.read('geoGridSnapshot', input),
  'geoGrid.run': (input, service) => priceGrid(service, input),
  'gbp.importCsv': (file, { stores }) => importProfileCsv(stores.workspace, file),
  'gbp.sync': (input, service) => syncProfile(service, input),
  'gbp.summary': ({ siteUid }, { stores }) => profileSummary(stores.workspace, siteUid),
  'directories.list': ({ siteUid }, { stores: { workspace } }) => {
    requireSite(workspace, { siteUid });
    return { profiles: listDirectoryProfiles(workspace, siteUid).filter(roomInAnswer()) };
  },
  'directories.check': (input, service) => checkDirectories(service, input),
} satisfies Partial<Handlers>;
