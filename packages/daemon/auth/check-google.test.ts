/*
 * Tests the check of the Google setup and the list of properties by calling the daemon in a
 * simulated world. Each test starts a world of its own, signed in and with one property in each
 * service, then changes something on Google's side or among the saved credentials and compares
 * what is reported.
 */
import { expect, test } from 'vitest';
import { GOOGLE_CONSOLE } from '#shared/google-console.ts';
import { refusals } from '#test/world/google/refusals.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { startWorld, type World } from '#test/world/world.ts';

const SITE = { siteUrl: 'sc-domain:northside.com.au' };
const ANALYTICS = { propertyId: '2000', displayName: 'Northside' };

async function connectedWorld(): Promise<World> {
  const world = await startWorld();
  world.google.searchConsole.properties.push(SITE);
  world.google.analytics.properties.push(ANALYTICS);
  await signInToGoogle(world);
  return world;
}

// The statuses stand in the order of the steps: client, client accepted, sign-in, Search Console,
// Analytics Admin, Analytics Data. One string per case shows at a glance where the chain breaks.
test.each<[what: string, prepare: (world: World) => unknown, statuses: string]>([
  ['all is well', () => {}, 'pass pass pass pass pass pass'],
  [
    'the client was removed',
    ({ call }) => call('auth.clearCredentials', { provider: 'google_oauth_client' }),
    'fail skipped skipped skipped skipped skipped',
  ],
  [
    'Google does not know the client',
    ({ google }) => {
      // The saved client is untouched, so the first step still passes. Only asking Google brings
      // the mismatch out, and all that follows is skipped.
      google.accounts.client.clientSecret = 'GOCSPX-another-secret';
    },
    'pass fail skipped skipped skipped skipped',
  ],
  [
    'the access was withdrawn',
    ({ google }) => google.accounts.withdrawAll(),
    'pass pass fail skipped skipped skipped',
  ],
  [
    'an API is off and another has no property',
    ({ google }) => {
      // The three APIs need the sign-in but not each other, so a refusal by one and an empty list
      // in another leave the last to pass. An empty list is a warning, not a failure.
      google.instead('sites', () => refusals.switchedOff('searchconsole.googleapis.com'));
      google.analytics.properties.length = 0;
    },
    'pass pass pass fail warn pass',
  ],
  [
    'a service account is used',
    async ({ call, google }) => {
      // A saved sign-in would be used before the service account, so it has to go. Without the
      // client as well, the first two steps must pass on the service account alone.
      await call('auth.clearCredentials', { provider: 'google_oauth' });
      await call('auth.clearCredentials', { provider: 'google_oauth_client' });
      await call('auth.saveGoogleServiceAccount', { json: google.accounts.serviceAccount() });
    },
    'pass pass pass pass pass pass',
  ],
])('the check finds that %s', async (_what, prepare, statuses) => {
  const world = await connectedWorld();
  // Some cases prepare at once and others by calls to the daemon. Awaiting covers both.
  await prepare(world);
  const { checks } = await world.call('auth.googleCheck');
  expect(checks.map(({ status }) => status).join(' ')).toBe(statuses);
  for (const { status, detail, next } of checks) {
    expect(detail).not.toBe('');
    // A skipped step has no next step of its own, so only a failure must name one.
    if (status === 'fail') expect(next).not.toBeNull();
  }
});

test('a problem of the setup leads to its own page of the Google project', async () => {
  const world = await connectedWorld();
  world.google.instead('metadata', () => refusals.switchedOff('analyticsdata.googleapis.com'));
  const { checks } = await world.call('auth.googleCheck');
  // The Data API is the last step, hence the last check.
  expect(checks.at(-1)!.link).toBe(`${GOOGLE_CONSOLE.analyticsDataApi}?project=123`);
});

test('all that can be read is listed, and Search Console and Analytics fail apart', async () => {
  const world = await connectedWorld();
  const { google, call } = world;
  const account = 'owner@northside.com.au';
  // Unverified, so it must be missing from the list. The others are added out of order to show
  // that the answer is sorted.
  google.searchConsole.properties.push(
    { siteUrl: 'https://elsewhere.com.au/', permissionLevel: 'siteUnverifiedUser' },
    ...[
      'https://bay.example/blog/',
      'http://bay.example/',
      'https://shop.bay.example/',
      'https://www.bay.example/',
      'sc-domain:www.bay.example',
      'sc-domain:bay.example',
    ].map((siteUrl) => ({ siteUrl })),
  );
  google.analytics.properties.push(
    ...Array.from({ length: 250 }, (_, index) => ({
      propertyId: `${3000 + index}`,
      accountName: `Client ${index}`,
    })),
  );
  const all = await call('auth.googleProperties');
  expect(all).toMatchObject({ account, gscError: null });
  expect(all.gsc).toContainEqual({ ...SITE, permissionLevel: 'siteOwner' });
  // Keeps the order of the answer and drops the rest, as flatMap leaves nothing of an empty array.
  const ofBay = all.gsc!.flatMap(({ siteUrl }) => (siteUrl.includes('bay') ? siteUrl : []));
  expect(ofBay).toEqual([
    'sc-domain:bay.example',
    'sc-domain:www.bay.example',
    'https://www.bay.example/',
    'https://shop.bay.example/',
    'http://bay.example/',
    'https://bay.example/blog/',
  ]);
  // The six of bay and the one from connectedWorld, without the unverified one.
  expect(all.gsc).toHaveLength(7);
  // The 250 added here and the one that connectedWorld added before them.
  expect(all.ga4).toHaveLength(251);
  expect(all.ga4![0]).toEqual({ ...ANALYTICS, accountName: 'Northside' });

  // From here on only Search Console refuses. Its list has to be null, not empty, which would mean
  // that the account can read nothing there.
  google.instead('sites', refusals.searchQuota);
  const some = await call('auth.googleProperties');
  expect(some).toMatchObject({ account, gsc: null, ga4Error: null });
  expect(some.gscError).toContain('limit');
});
