import { getSiteVerification } from '#engine/storage/control/site-verification.ts';
import type { Handlers } from '../server/handler.ts';
import { requireSite } from '../sites/require-site.ts';
import { changeVerification } from '../work-orders/submission/verification-settings.ts';

export const verificationHandlers = {
  'verification.get': ({ siteUid }, { stores }) => {
    requireSite(stores.workspace, { siteUid });
    return { settings: getSiteVerification(stores.control, siteUid) };
  },
  'verification.set': (change, service) => ({ settings: changeVerification(service, change) }),
} satisfies Partial<Handlers>;
