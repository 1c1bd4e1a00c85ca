import { expect, test } from 'vitest';
import { getMetricSeries } from '#engine/storage/workspace/metric-observations.ts';
import { upsertSiteLocation } from '#engine/storage/workspace/site-locations.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { refusals } from '#test/world/google/refusals.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { startWorld } from '#test/world/world.ts';

test("the figures of a business's own profiles are added up, and days that aren't counted yet stay unknown", async () => {
  const world = await startWorld({ dueTasks: [] });
  const { call, google, service, clock } = world;
  const { workspace } = service.context.stores;
  clock.set('2026-12-10T03:00:00Z');
  const siteUid = siteIn(workspace, { domain: 'tidewell.example', url: 'https://tidewell.example/' });
  const sync = () => call('gbp.sync', { siteUid });
  const skipped = (reason: string) => ({
    ...{ siteUid, mode: 'skipped', metricsStored: 0 },
    reason: expect.stringContaining(reason),
  });
  const days = (metric: string) =>
    Object.fromEntries(
      getMetricSeries(workspace, siteUid, metric).map((day) => [day.observed_date, day.value_num]),
    );

  expect(await sync()).toEqual(skipped('is not connected to Google'));
  await signInToGoogle(world);
  expect(await sync()).toEqual(skipped('ask for Business Profile access'));
  // The missing scope must be noticed before Google is asked for anything.
  expect(google.askedFor('profileLocations')).toEqual([]);
  await signInToGoogle(world, { includeBusinessProfile: true });
  // A profile of somebody else's site must not be taken for this one's.
  google.businessProfile.locations.push({ id: '1', websiteUri: 'https://stranger.example/' });
  expect(await sync()).toEqual(skipped('names tidewell.example'));
  google.instead('profileLocations', refusals.noAllowance);
  expect(await sync()).toEqual(skipped('allows the Google project no requests'));

  google.businessProfile.locations.push(
    {
      id: '2',
      websiteUri: 'https://www.tidewell.example/geelong',
      figures: {
        // The first of these is a day too early for the four weeks to 7 December.
        CALL_CLICKS: { '2026-11-09': 50, '2026-11-10': 3, '2026-12-01': 4, '2026-12-05': 1 },
        BUSINESS_IMPRESSIONS_MOBILE_MAPS: { '2026-12-07': 9 },
      },
      terms: { '2026-11': { 'Plumber  Geelong': 40, 'gas leak': '15', 'blocked drain': 30 } },
    },
    {
      id: '3',
      websiteUri: 'http://tidewell.example',
      figures: { CALL_CLICKS: { '2026-12-01': 2 } },
      terms: { '2026-11': { 'plumber geelong': 5 } },
    },
  );
  // On 10 December the sync asks for 56 days, 15 October to 9 December. The 9 map impressions
  // aren't stored but prove 7 December counted, which leaves 54 days for each of three metrics,
  // plus three terms.
  const synced = { siteUid, mode: 'api', metricsStored: 3 * 54 + 3 };
  expect(await sync()).toEqual(synced);
  const calls = days('gbp_calls');
  // 1 December adds up both profiles, 4 + 2 = 6, and a counted day without calls is 0.
  expect(calls).toMatchObject({ '2026-12-01': 6, '2026-12-05': 1, '2026-12-07': 0 });
  expect(Object.keys(calls).sort().at(-1)).toBe('2026-12-07');
  expect(await sync()).toEqual(synced);
  // Calls are 3 + 4 + 1 + 2 = 10, without the 50 of 9 November. Gas leak has no exact number and
  // isn't listed.
  expect(await call('gbp.summary', { siteUid })).toMatchObject({
    ...{ source: 'gbp_api', observedAt: '2026-12-07', calls: 10, directions: 0, websiteClicks: 0 },
    topKeywords: [
      { keyword: 'plumber geelong', impressions: 45 },
      { keyword: 'blocked drain', impressions: 30 },
    ],
  });

  // Google counts no further day for weeks.
  const before = await call('gbp.summary', { siteUid });
  // Yesterday is now 1 January, and 28 days before it is 4 December. 7 December has a value and is
  // later, so it stays the last counted day.
  clock.set('2027-01-02T03:00:00Z');
  await sync();
  expect(await call('gbp.summary', { siteUid })).toEqual(before);

  // A profile named with a place shuts out the search by web site. Only profile 3 is left, so 6
  // calls become 2, and terms of the other profile lose their numbers.
  upsertSiteLocation(workspace, { siteUid, label: 'Shop', gbpResourceName: 'accounts/9/locations/3' });
  expect(await sync()).toMatchObject({ mode: 'api' });
  expect(days('gbp_calls')['2026-12-01']).toBe(2);
  expect(await call('gbp.summary', { siteUid })).toMatchObject({
    topKeywords: [{ keyword: 'plumber geelong', impressions: 5 }],
  });
  // An outage is nothing the owner can set right, so it is thrown and not told as skipped.
  google.instead('profileFigures', refusals.unavailable, 9);
  await expect(sync()).rejects.toMatchObject({ code: 'provider_unavailable' });
});
