import { forgetSecret, keepSecret, pastedKey, SECRETS } from '../secrets/workspace-secrets.ts';
import type { Handlers } from '../server/handler.ts';

export const pagespeedHandlers = {
  'pagespeed.saveApiKey': async ({ apiKey }, service) => {
    await keepSecret(service, SECRETS.pagespeed, pastedKey(apiKey, 'apiKey'));
    return { ok: true };
  },
  'pagespeed.removeApiKey': async (_input, service) => ({
    ok: true,
    removed: await forgetSecret(service, SECRETS.pagespeed),
  }),
} satisfies Partial<Handlers>;
