import { deleteSecret, pastedKey, SECRETS, saveSecret } from '../secrets/workspace-secrets.ts';
import type { Handlers } from '../server/handler.ts';

export const pagespeedHandlers = {
  'pagespeed.saveApiKey': async ({ apiKey }, service) => {
    await saveSecret(service, SECRETS.pagespeed, pastedKey(apiKey, 'apiKey'));
    return { ok: true };
  },
  'pagespeed.removeApiKey': async (_input, service) => ({
    ok: true,
    removed: await deleteSecret(service, SECRETS.pagespeed),
  }),
} satisfies Partial<Handlers>;
