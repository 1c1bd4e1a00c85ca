import { keepSecret, pastedKey, SECRETS } from '../secrets/workspace-secrets.ts';
import type { Handlers } from '../server/handler.ts';

export const bingHandlers = {
  'bing.saveApiKey': async ({ apiKey }, service) => {
    await keepSecret(service, SECRETS.bing, pastedKey(apiKey, 'apiKey'));
    return { ok: true };
  },
} satisfies Partial<Handlers>;
