import { lookUpNumber, NUMBER_FACT } from '../facts/look-up-number.ts';
import { validateAbn } from '../facts/validate-abn.ts';
import { pastedKey, SECRETS, saveSecret } from '../secrets/workspace-secrets.ts';
import type { Handlers } from '../server/handler.ts';
import { requireSite } from '../sites/require-site.ts';

export const auHandlers = {
  'au.validateAbn': ({ abn }) => validateAbn(abn),
  'au.lookupAbn': ({ abn, siteUid, saveFact = false }, service, caller) => {
    const site = saveFact || siteUid ? requireSite(service.stores.workspace, { siteUid }) : null;
    const fact = saveFact && site ? { siteUid: site.site_uid, factKey: NUMBER_FACT } : null;
    return lookUpNumber(service, abn, fact, caller);
  },
  'au.saveAbrGuid': async ({ guid }, service) => {
    await saveSecret(service, SECRETS.abnLookup, pastedKey(guid, 'guid'));
    return { ok: true };
  },
} satisfies Partial<Handlers>;
