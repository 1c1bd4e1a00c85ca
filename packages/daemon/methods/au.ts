import { validateAbn } from '../facts/business-number.ts';
import { pastedKey, SECRETS, saveSecret } from '../secrets/workspace-secrets.ts';
import type { Handlers } from '../server/handler.ts';

export const auHandlers = {
  'au.validateAbn': ({ abn }) => validateAbn(abn),
  'au.saveAbrGuid': async ({ guid }, service) => {
    await saveSecret(service, SECRETS.abnLookup, pastedKey(guid, 'guid'));
    return { ok: true };
  },
} satisfies Partial<Handlers>;
