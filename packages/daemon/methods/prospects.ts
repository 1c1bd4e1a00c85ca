import { promoteProspectToClient } from '#engine/storage/workspace/promote-prospect.ts';
import { priceAudit } from '../paid/price-audit.ts';
import { listProspects } from '../prospects/list-prospects.ts';
import type { Handlers } from '../server/handler.ts';
import { roomInAnswer } from '../server/record-size.ts';
import { requireSite } from '../sites/require-site.ts';

export const prospectHandlers = {
  'prospect.list': (input, { stores }) => ({
    prospects: listProspects(stores).slice(0, input?.limit).filter(roomInAnswer()),
  }),
  'prospect.audit': (input, service) => priceAudit(service, input),
  'prospect.promote': ({ siteUid, ...input }, { stores: { workspace } }) => {
    requireSite(workspace, { siteUid });
    return { site: promoteProspectToClient(workspace, siteUid, input) };
  },
} satisfies Partial<Handlers>;
