/*
 * Runs `askGoogle` against a simulated Google, to pin down how access is obtained, renewed and
 * lost, and which error a refusal becomes. A test starts a world of its own, asks through `ask`,
 * and judges by the error thrown or by the requests that the simulation recorded. `instead` swaps
 * in a prepared answer for a number of requests, one when left out, so these numbers depend on how
 * often `askGoogle` tries.
 */
import { expect, test } from 'vitest';
import { z } from 'zod';
import { HOUR_MS } from '#shared/durations.ts';
import { refusals } from '#test/world/google/refusals.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { startWorld, type World } from '#test/world/world.ts';
import { askGoogle } from './ask-google.ts';
import type { GoogleApi } from './google-apis.ts';

const SITE = 'sc-domain:northside.com.au';

async function connectedWorld(): Promise<World> {
  const world = await startWorld();
  await signInToGoogle(world);
  world.google.searchConsole.properties.push({ siteUrl: SITE });
  return world;
}

/**
 * The empty form demands no field of the answer, which leaves access and refusals as what decides
 * the outcome.
 */
function ask({ service }: World, api: GoogleApi = 'searchConsole', path = '/webmasters/v3/sites') {
  return askGoogle(service.context, api, { path, form: z.object({}) });
}

test('everybody shares one token, which is renewed once when it ends or is refused', async () => {
  const world = await connectedWorld();
  const { google, clock } = world;
  // Counts renewals alone, so that a token request with another grant doesn't disturb the numbers.
  const renewals = () =>
    google.askedFor('token').filter(({ body }) => body.grant_type === 'refresh_token').length;
  await Promise.all([ask(world), ask(world), ask(world)]);
  await ask(world);
  expect(renewals()).toBe(1);
  await clock.advance(HOUR_MS);
  await Promise.all([ask(world), ask(world)]);
  expect(renewals()).toBe(2);
  // The clock stands still here, so the 401 is what reveals the ended token. Both requests then
  // ask for a successor to the same token and have to share one renewal, which makes three in all.
  google.accounts.endTokens();
  await Promise.all([ask(world), ask(world)]);
  expect(renewals()).toBe(3);
});

test('access that Google has ended stays ended, until the next sign-in', async () => {
  const world = await connectedWorld();
  const { google, call } = world;
  // A fault while renewing must not pass for withdrawn access: the request fails, but the account
  // still counts as connected.
  google.instead('token', refusals.unavailable, 3);
  await expect(ask(world)).rejects.toMatchObject({ code: 'provider_unavailable' });
  expect(await call('auth.status')).toMatchObject({ googleAccess: 'connected' });

  google.accounts.withdrawAll();
  const expired = { code: 'unauthorized', message: 'Google access has expired.' };
  await expect(ask(world)).rejects.toMatchObject(expired);
  await world.restart();
  // Counted after the restart, so that the equal length below proves two things: the expiry was
  // remembered, and the next request failed without asking Google again.
  const asked = google.asked.length;
  await expect(ask(world)).rejects.toMatchObject(expired);
  expect(google.asked).toHaveLength(asked);
  expect(await call('auth.status')).toMatchObject({ googleMode: 'oauth', googleAccess: 'expired' });
  await signInToGoogle(world);
  expect(await call('auth.status')).toMatchObject({ googleAccess: 'connected' });
  await ask(world);

  await call('auth.clearCredentials', { provider: 'google_oauth_client' });
  await expect(ask(world)).rejects.toMatchObject(expired);
});

test('a service account serves where nobody is signed in', async () => {
  const world = await startWorld();
  const json = world.google.accounts.serviceAccount();
  await world.call('auth.saveGoogleServiceAccount', { json });
  await ask(world);
  // The first key has just served a request. The refusal below shows that the access it gained
  // isn't used on for the key saved after it.
  await world.call('auth.saveGoogleServiceAccount', { json: json.replace('reader@', 'other@') });
  await expect(ask(world)).rejects.toMatchObject({ details: { reason: 'google_account_key_refused' } });
});

// A row without a fourth value expects no time to resume at. The daily quotas resume at 08:00 UTC,
// which is midnight in Pacific Standard Time. Two rows stand apart from their status: the wrong
// clock comes with a 200, and the last quota with a 403 that its message alone tells from missing
// access.
test.each<[problem: string, refusal: Response, code: string, resumeAfter?: string]>([
  ['quota', refusals.searchQuota(), 'rate_limited', '2026-12-07T22:15:00.000Z'],
  ['quota', refusals.inspectionQuota(SITE), 'rate_limited', '2026-12-08T08:00:00.000Z'],
  ['quota', refusals.hourlyTokens(), 'rate_limited', '2026-12-07T23:00:00.000Z'],
  ['quota', refusals.concurrentRequests(), 'rate_limited', '2026-12-07T22:01:00.000Z'],
  ['no_allowance', refusals.noAllowance(), 'conflict'],
  ['no_access', refusals.searchNoAccess(SITE), 'forbidden'],
  ['no_access', refusals.analyticsNoAccess(), 'forbidden'],
  ['scope_missing', refusals.scopeMissing(), 'unauthorized'],
  ['api_off', refusals.switchedOff('searchconsole.googleapis.com'), 'conflict'],
  ['key_refused', refusals.badKey(), 'conflict'],
  ['bad_request', refusals.badRequest('Field x is not valid.'), 'invalid_input'],
  ['page_failed', refusals.pageFailed(), 'provider_unavailable'],
  ['trouble', refusals.unavailable(), 'provider_unavailable'],
  ['trouble', refusals.badGateway(), 'provider_unavailable'],
  ['wrong_clock', Response.json({}, { headers: { date: 'Sat, 05 Dec 2026 22:00:00 GMT' } }), 'conflict'],
  [
    'quota',
    Response.json({ error: { code: 403, message: 'Daily quota exceeded' } }, { status: 403 }),
    'rate_limited',
    '2026-12-08T08:00:00.000Z',
  ],
])(
  'a refusal is told by what it says, not by its status: %s',
  async (problem, refusal, code, resumeAfter) => {
    const world = await connectedWorld();
    // Three times, because `askGoogle` tries trouble up to three times and a genuine answer would
    // otherwise end it well. The clone is needed since the body of a `Response` can be read just
    // once.
    world.google.instead('sites', () => refusal.clone(), 3);
    // Should the request succeed, its answer lands in `error` and fails the comparison below.
    const error = await ask(world).catch((thrown) => thrown);
    expect(error).toMatchObject({ code, details: { reason: `google_${problem}` } });
    expect(error.resumeAfter?.toISOString()).toBe(resumeAfter);
  },
);

test('a fault of Google that passes is not noticed', async () => {
  const world = await connectedWorld();
  world.google.instead('sites', refusals.unavailable);
  world.google.instead('sites', refusals.connectionLost);
  await ask(world);
  // Two faults and the genuine answer use up the three tries that are the default; one more fault
  // would have reached the caller.
  expect(world.google.askedFor('sites')).toHaveLength(3);
});

test('the PageSpeed key goes along without standing in an address', async () => {
  const world = await startWorld();
  const { google, internet } = world;
  const page = '/pagespeedonline/v5/runPagespeed?url=https://northside.com.au/';
  google.pageSpeed.pages.set('https://northside.com.au/', {});
  // Without a saved key the request is refused before anything is sent.
  await expect(ask(world, 'pageSpeed', page)).rejects.toMatchObject({
    details: { reason: 'google_key_missing' },
  });
  await world.call('pagespeed.saveApiKey', { apiKey: google.pageSpeed.apiKey });
  await ask(world, 'pageSpeed', page);
  // Looks through the addresses of all recorded requests, including the one that carried the key
  // in its header.
  expect(internet.asked.map(({ url }) => url).join()).not.toContain(google.pageSpeed.apiKey);
});
