import { expect, test } from 'vitest';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

const BANNER = '<meta name="apple-itunes-app" content="app-id=123456789, app-argument=x">';
const DATA = `<script type="application/ld+json">{"@graph": [{"@type": ["Thing", "MobileApplication"]}]}</script>`;

const app = {
  trackName: 'Rosterwren',
  bundleId: 'au.rosterwren',
  averageUserRating: 4.5,
  userRatingCount: 12,
};

async function worldWith(page: Response | null, results: object[]) {
  const world = await startWorld({ dueTasks: [] });
  if (page) world.internet.host('rosterwren.com.au', () => page.clone());
  world.internet.host('itunes.apple.com', ({ url }) =>
    Response.json({ resultCount: 1, results: url.includes('country=us') ? results : [] }),
  );
  const siteUid = siteIn(world.service.context.stores.workspace, { url: 'https://rosterwren.com.au/' });
  return { world, siteUid };
}

test.each<[string, page: Response | null, results: object[], answer: object]>([
  [
    'an app that its site points to',
    new Response(`${BANNER}${DATA}<a href="https://apps.apple.com/au/app/rosterwren/id123456789">Get it</a>`),
    [app],
    {
      ...{ appStoreId: '123456789', appName: 'Rosterwren', averageRating: 4.5, ratingCount: 12 },
      ...{ hasSmartAppBanner: true, hasSoftwareApplicationJsonLd: true, issues: [] },
      outboundStoreLinks: ['https://apps.apple.com/au/app/rosterwren/id123456789'],
    },
  ],
  [
    'a page that says nothing, and an app without ratings',
    new Response('<script type="application/ld+json">{"@type": "SoftwareApplication"</script>'),
    [{ ...app, averageUserRating: 0, userRatingCount: 0 }],
    {
      ...{
        averageRating: null,
        ratingCount: 0,
        hasSmartAppBanner: false,
        hasSoftwareApplicationJsonLd: false,
      },
      issues: [
        expect.stringContaining('no Smart App Banner'),
        expect.stringContaining('SoftwareApplication'),
      ],
    },
  ],
  [
    'a page out of order',
    new Response('', { status: 500 }),
    [app],
    {
      ...{ appName: 'Rosterwren', hasSmartAppBanner: null, hasSoftwareApplicationJsonLd: null },
      issues: [expect.stringContaining('HTTP 500')],
    },
  ],
  [
    'an app that is gone',
    new Response(BANNER + DATA),
    [],
    { appName: null, issues: [expect.stringContaining('no app')] },
  ],
])('%s', async (_what, page, results, answer) => {
  const { world, siteUid } = await worldWith(page, results);
  expect(await world.call('appStore.check', { siteUid, appStoreId: '123456789' })).toMatchObject(answer);
});

test('the app is the one that the page names, and without page and app there is no answer', async () => {
  const { world, siteUid } = await worldWith(new Response(BANNER), [app]);
  expect(await world.call('appStore.check', { siteUid })).toMatchObject({ appStoreId: '123456789' });
  const odd = world.call('appStore.check', { siteUid, appStoreId: '1&country=nz' });
  await expect(odd).rejects.toMatchObject({ code: 'invalid_input' });
  world.internet.remove('rosterwren.com.au');
  await expect(world.call('appStore.check', { siteUid })).rejects.toMatchObject({
    code: 'provider_unavailable',
  });
});
