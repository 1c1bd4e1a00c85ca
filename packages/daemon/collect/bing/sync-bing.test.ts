import { expect, test } from 'vitest';
import { getMetricSeries } from '#engine/storage/workspace/metric-observations.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

const KEY = 'bing-api-key';
const URL_THERE = 'https://www.tidewell.example/';
const at = (iso: string, offset = '') => `/Date(${Date.parse(iso)}${offset})/`;

test("a site's Bing figures are stored by day, and nothing is made up where there are none", async () => {
  const { call, events, internet, service, logged } = await startWorld({ dueTasks: [] });
  const { workspace } = service.context.stores;
  const siteUid = siteIn(workspace);
  const rows: Record<string, unknown> = {
    GetUserSites: [
      { Url: 'https://tidewell.example/', IsVerified: true },
      { Url: URL_THERE, IsVerified: false },
    ],
    GetRankAndTrafficStats: [
      { Date: at('2026-12-07T00:00:00Z'), Clicks: 4, Impressions: 90 },
      // By its own calendar this is the 5th.
      { Date: at('2026-12-06T03:00:00Z', '-0700'), Clicks: 9, Impressions: 80 },
    ],
    GetCrawlStats: null,
  };
  let trouble: (() => Response) | null = null;
  internet.host('ssl.bing.com', (request) => {
    const { pathname, searchParams } = new URL(request.url);
    const method = pathname.split('/').at(-1)!;
    if (trouble) return trouble();
    if (searchParams.get('apikey') !== KEY) return refused(3);
    if (method !== 'GetUserSites' && searchParams.get('siteUrl') !== URL_THERE) return refused(14);
    return Response.json({ d: rows[method] });
  });
  const sync = () => call('bing.sync', { siteUid });
  const days = (metric: string) =>
    getMetricSeries(workspace, siteUid, metric).map((day) => [day.observed_date, day.value_num]);

  expect(await sync()).toMatchObject({ synced: false, reason: expect.stringContaining('API key') });
  await call('bing.saveApiKey', { apiKey: KEY });
  await call('sites.update', { siteUid, bingSiteUrl: 'https://WWW.tidewell.example' });
  expect(await sync()).toMatchObject({ synced: false, reason: expect.stringContaining('verified') });

  rows.GetUserSites = [{ Url: URL_THERE, IsVerified: true }];
  const none = { indexedPages: null, copilotCitations: null };
  expect(await sync()).toEqual({ siteUid, synced: true, clicks: 4, impressions: 90, ...none });
  expect(events).toContainEqual(expect.objectContaining({ domain: 'visibility', siteUid }));
  expect(days('bing_clicks')).toEqual([
    ['2026-12-05', 9],
    ['2026-12-07', 4],
  ]);
  expect(days('bing_indexed_pages')).toEqual([]);
  rows.GetCrawlStats = [{ Date: at('2026-12-07T00:00:00Z'), InIndex: 31 }];
  expect(await sync()).toMatchObject({ indexedPages: 31 });
  expect((await call('site.aiVisibility', { siteUid })).bing).toMatchObject({ indexedPages: 31, clicks: 4 });

  const page = () => new Response('<h1>Busy</h1>');
  trouble = () => {
    trouble = null;
    return page();
  };
  expect(await sync()).toMatchObject({ synced: true });

  const failures: unknown[] = [];
  for (const [answer, code] of [
    [() => refused(3), 'unauthorized'],
    [() => refused(4), 'rate_limited'],
    [page, 'provider_unavailable'],
    [() => Response.json({ d: [{ Url: 1 }] }), 'provider_unavailable'],
    [() => Response.error(), 'provider_unavailable'],
  ] as const) {
    trouble = answer;
    const failure = await sync().catch((error: unknown) => error);
    expect(failure).toMatchObject({ code });
    failures.push(failure);
  }
  expect(days('bing_clicks')).toHaveLength(2);
  expect(JSON.stringify([failures, logged, await call('activity.list')])).not.toContain(KEY);
});

test('a site is found by its domain among those of the key, and linked', async () => {
  const { call, internet, service } = await startWorld({ dueTasks: [] });
  const siteUid = siteIn(service.context.stores.workspace, { url: 'https://tidewell.example' });
  const listed = [
    { Url: 'https://shop.tidewell.example/', IsVerified: true },
    { Url: 'https://tidewell.example/blog/', IsVerified: true },
    { Url: 'https://tidewell.example/', IsVerified: false },
  ];
  internet.host('ssl.bing.com', ({ url }) =>
    Response.json({ d: url.includes('GetUserSites') ? listed : null }),
  );
  await call('bing.saveApiKey', { apiKey: KEY });
  const reason = expect.stringContaining('no verified site at tidewell.example.');
  expect(await call('bing.sync', { siteUid })).toMatchObject({ synced: false, reason });
  listed.push({ Url: URL_THERE, IsVerified: true });
  expect(await call('bing.sync', { siteUid })).toMatchObject({ synced: true });
  expect((await call('site.aiVisibility', { siteUid })).bing).toMatchObject({ siteUrl: URL_THERE });
  listed.push({ Url: 'https://bright.example/', IsVerified: true });
  await call('sites.update', { siteUid, domain: 'bright.example', url: 'https://bright.example' });
  await call('bing.sync', { siteUid });
  expect((await call('site.aiVisibility', { siteUid })).bing).toMatchObject({
    siteUrl: 'https://bright.example/',
  });
});

test('a site in a folder is not told to verify the domain, which is verified already', async () => {
  const { call, internet, service } = await startWorld({ dueTasks: [] });
  const siteUid = siteIn(service.context.stores.workspace, { url: 'https://tidewell.example/shop/' });
  const listed = [{ Url: 'https://tidewell.example/', IsVerified: true }];
  internet.host('ssl.bing.com', () => Response.json({ d: listed }));
  await call('bing.saveApiKey', { apiKey: KEY });
  const reason = expect.stringContaining('no verified site at https://tidewell.example/shop/.');
  expect(await call('bing.sync', { siteUid })).toMatchObject({ synced: false, reason });
});

function refused(code: number): Response {
  return Response.json({ ErrorCode: code, Message: 'No.' }, { status: 400 });
}
