import type { Handlers } from '../server/handler.ts';
import { roomInAnswer } from '../server/record-size.ts';
import { requireSite } from '../sites/require-site.ts';
import {
  deleteTrackedQuery,
  listTrackedQueries,
  saveTrackedQuery,
  trackQueries,
} from '../sites/tracked-queries.ts';

export const trackedQueryHandlers = {
  'trackedQueries.list': ({ siteUid, includePaused = false }, { stores: { workspace } }) => {
    const site = requireSite(workspace, { siteUid });
    return {
      queries: listTrackedQueries(workspace, siteUid, includePaused).filter(roomInAnswer()),
      defaultLocationCode: site.default_location_code,
      languageCode: site.language_code,
    };
  },
  'trackedQueries.add': (input, { stores }) => trackQueries(stores.workspace, input),
  'trackedQueries.update': (input, { stores }) => ({ query: saveTrackedQuery(stores.workspace, input) }),
  'trackedQueries.delete': ({ id }, { stores }) => ({ deleted: deleteTrackedQuery(stores.workspace, id) }),
} satisfies Partial<Handlers>;
