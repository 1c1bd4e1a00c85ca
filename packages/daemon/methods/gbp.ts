import { importProfileCsv } from '../local-maps/import-profile-csv.ts';
import { profileSummary } from '../local-maps/profile-summary.ts';
import { syncProfile } from '../local-maps/sync-profile.ts';
import type { Handlers } from '../server/handler.ts';

export const gbpHandlers = {
  'gbp.importCsv': (file, { stores }) => importProfileCsv(stores.workspace, file),
  'gbp.sync': (input, service) => syncProfile(service, input),
  'gbp.summary': ({ siteUid }, { stores }) => profileSummary(stores.workspace, siteUid),
} satisfies Partial<Handlers>;
