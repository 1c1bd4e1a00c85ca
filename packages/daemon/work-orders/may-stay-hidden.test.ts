import { expect, test } from 'vitest';
import { searchedSite } from '#test/support/searched-site.ts';
import { startWorld } from '#test/world/world.ts';

const HOST = 'shop.example';
const HIDDEN = '<meta name="robots" content="NOINDEX">';

test('a page that still asks to be left out of searches has not passed, unless it is meant to', async () => {
  const world = await startWorld({ dueTasks: [] });
  const heads: Record<string, string> = {
    '/': ['/roofs', '/old', '/thanks', '/about', '/new'].map((path) => `<a href="${path}">See</a>`).join(''),
    ...{ '/roofs': HIDDEN, '/old': '', '/thanks': HIDDEN, '/about': '' },
  };
  const answer = ({ url }: { url: string }) => {
    const head = heads[new URL(url).pathname];
    if (head === undefined) return new Response(HIDDEN, { status: 404 });
    const headers = {
      'content-type': 'text/html',
      'x-robots-tag': url.endsWith('/old') ? 'googlebot: None' : 'all',
    };
    return new Response(`<title>${url}</title>${head}`, { headers });
  };
  world.internet.host(HOST, answer);
  world.internet.host(`staging.${HOST}`, answer);
  const siteUid = searchedSite(
    world.service.context.stores,
    'shop',
    {
      ...{ last: '2026-12-04', count: 400 },
      day: (date) => ({ pages: { '/roofs': 1, ...(date < '2025-11-30' && { '/old': 3 }) } }),
    },
    { url: `https://${HOST}` },
  );
  const order = async (title: string, path: string) =>
    (
      await world.call('workOrders.create', {
        ...{ siteUid, kind: 'page_refresh', title, targetUrls: [path] },
      })
    ).workOrder.id;
  const said = async (path: string, workOrderId?: string) => {
    const { checks } = await world.call('canary.verify', {
      ...{ siteUid, url: path, scheduleUrlInspection72h: false },
      ...(workOrderId && { workOrderId }),
    });
    return checks.find(({ name }) => name === 'robotsAiCrawlersOk');
  };
  const failed = { passed: false, detail: 'Its robots meta tag says "NOINDEX".' };

  const early = await order('Say when we call back', '/thanks');
  world.clock.set('2026-12-08T02:00:00Z');
  await world.call('crawl.run', { siteUid, async: false });
  world.clock.set('2026-12-08T03:00:00Z');
  const late = await order('Say when we call back', '/thanks');
  // What the page says is told all the same.
  expect(await said('/thanks', late)).toMatchObject({ ...failed, passed: true });
  // Google's adverts, counters, maps and reviews are no searches.
  for (const [title, passed] of [
    ['Count the calls that Google Ads bring', true],
    ["Link Google's map and our Google Business Profile", true],
    ['Thank whoever comes from Google Search ads', true],
    ['Link https://maps.google.com/?cid=1 and https://search.google.com/local/writereview?placeid=1', true],
    ['Show our Google star rating, and ask for a review on Google', true],
    ['Have Google Analytics count the calls, through Google Tag Manager', true],
    ['Load https://www.googletagmanager.com/gtag/js for analytics.google.com', true],
    ['See in Google Analytics what people search for', false],
    ['Show our Google reviews, and show up on Google', false],
    ['Get the reviews page back on Google', false],
    ['Look at the reviews on Google Search', false],
    ['Have https://search.google.com/search-console read the page', false],
  ] as const) {
    expect([title, (await said('/thanks', await order(title, '/thanks')))?.passed]).toEqual([title, passed]);
  }
  // Nobody had read it by then, or nobody says what it is looked at for.
  expect(await said('/thanks', early)).toMatchObject(failed);
  expect(await said('/thanks')).toMatchObject(failed);
  expect(await said('/old', await order('Take the noindex out', '/old'))).toMatchObject({
    passed: false,
    detail: 'Its header X-Robots-Tag says "googlebot: None".',
  });
  expect(await said('/roofs', await order('Show more roofs', '/roofs'))).toMatchObject(failed);

  const about = await order('Name the team', '/about');
  const fresh = await order('Write the page', '/new');
  heads['/about'] = HIDDEN;
  heads['/new'] = HIDDEN;
  expect(await said('/about', about)).toMatchObject(failed);
  expect(await said('/new', fresh)).toMatchObject(failed);
  heads['/about'] = '';
  expect(await said('/about', about)).toMatchObject({ passed: true });
  expect(await said('/gone')).toMatchObject({ passed: true });

  const submit = async (canaryUrl: string) => {
    const { result } = await world.call('workOrders.submit', {
      ...{ id: await order('Write the page', '/new'), summary: 'Wrote it.', canaryUrl, async: false },
    });
    return result!.canaryResult!.checks.find(({ name }) => name === 'robotsAiCrawlersOk');
  };
  expect(await submit(`https://staging.${HOST}/new`)).toMatchObject({ passed: true });
  expect(await submit(`https://${HOST}/new`)).toMatchObject(failed);
});
