import { authStatus } from '../auth/auth-status.ts';
import { checkGoogle } from '../auth/check-google.ts';
import { clearCredentials } from '../auth/clear-credentials.ts';
import { markReconnected } from '../auth/connected-account.ts';
import { saveDataForSeoLogin } from '../auth/dataforseo-login.ts';
import { saveGoogleClient } from '../auth/google-client.ts';
import { googleProperties } from '../auth/google-properties.ts';
import { saveServiceAccount } from '../auth/google-service-account.ts';
import { forgetOwnPrices } from '../paid/price/prices.ts';
import { learnPrices } from '../paid/read-account.ts';
import type { Handlers } from '../server/handler.ts';

export const authHandlers = {
  'auth.status': (_input, service) => authStatus(service),
  'auth.saveGoogleServiceAccount': async ({ json }, service) => {
    const { client_email } = await saveServiceAccount(service, json);
    return { ok: true, clientEmail: client_email };
  },
  'auth.saveGoogleOAuthClient': async ({ clientId, clientSecret = '' }, service) => {
    const client = await saveGoogleClient(service, clientId, clientSecret);
    await markReconnected(service);
    return { ok: true, ...client };
  },
  'auth.googleSignIn.begin': (input = {}, { googleSignIn }) => googleSignIn.begin(input),
  'auth.googleSignIn.status': (_input, { googleSignIn }) => googleSignIn.status,
  'auth.googleSignIn.cancel': (_input, { googleSignIn }) => googleSignIn.cancel(),
  'auth.googleProperties': (_input, service) => googleProperties(service),
  'auth.googleCheck': (_input, service) => checkGoogle(service),
  'auth.saveDfsCredentials': async (login, service) => {
    const checked = await saveDataForSeoLogin(service, login);
    // Those of the account before say nothing of this one.
    forgetOwnPrices(service.stores.control);
    void learnPrices(service);
    return { ok: true, checked };
  },
  'auth.clearCredentials': async ({ provider }, service) => ({
    ok: true,
    revoked: await clearCredentials(service, provider),
  }),
} satisfies Partial<Handlers>;
