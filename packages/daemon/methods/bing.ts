/*
 * Starts a site's Bing sync and stores the API key that a user pasted, which goes through
 * `pastedKey` first.
 */
import { syncBing } from '../collect/bing/sync-bing.ts';
import { pastedKey, SECRETS, saveSecret } from '../secrets/workspace-secrets.ts';
import type { Handlers } from '../server/handler.ts';

export const bingHandlers = {
  'bing.sync': ({ siteUid }, service) => syncBing(service, siteUid),
  'bing.saveApiKey': async ({ apiKey }, service) => {
    // Awaited, so that `ok` is answered only once the key is saved.
    await saveSecret(service, SECRETS.bing, pastedKey(apiKey, 'apiKey'));
    return { ok: true };
  },
} satisfies Partial<Handlers>;
