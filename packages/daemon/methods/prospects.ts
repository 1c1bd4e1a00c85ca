import { priceAudit } from '../paid/price/price-audit.ts';
import { listProspects } from '../prospects/list-prospects.ts';
import { promoteProspect } from '../prospects/promote-prospect.ts';
import type { Handlers } from '../server/handler.ts';
import { roomInAnswer } from '../server/record-size.ts';

export const prospectHandlers = {
  'prospect.list': (input, { stores }, caller) => ({
    prospects: listProspects(stores)
      .slice(0, input?.limit)
      // Where a PDF lies is for the owner alone.
      .map((prospect) => (caller.role === 'owner' ? prospect : { ...prospect, latestPitchPdfPath: null }))
      .filter(roomInAnswer()),
  }),
  'prospect.audit': (input, service) => priceAudit(service, input),
  'prospect.promote': async (input, service) => ({ site: await promoteProspect(service, input) }),
} satisfies Partial<Handlers>;
