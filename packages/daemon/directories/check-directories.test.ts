/*
 * Runs the directory check against a made-up internet and looks at how each kind of answer becomes
 * a stored status and verdict. A shared setup stores a site with one confirmed phone number and
 * hands out helpers that serve a host's pages and run the check. Results are compared as pairs by
 * directory name, in which null means unknown and 0 means that the details don't match.
 */
import { expect, test } from 'vitest';
import { upsertDirectoryProfile } from '#engine/storage/workspace/directory-profiles.ts';
import { insertRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

const html = (body: string) => new Response(body, { headers: { 'content-type': 'text/html' } });
/**
 * The same number as the stored fact, but written in another way, so a match can't rest on equal
 * text.
 */
const GOOD = '<h1>Tidewell Plumbing</h1><p>(03) 5550 0142</p>';

async function worldWithBusiness() {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace, { name: 'Tidewell Plumbing', url: 'https://tidewell.example/' });
  // The key contains "phone", which is how the check picks numbers out of a site's facts.
  const fact = { siteUid, factKey: 'phone_primary', value: '03 5550 0142' };
  await world.call('facts.upsert', { ...fact, sourceKind: 'owner_confirmed' });
  // Without a list the check searches for listings itself. An empty list still counts as given, so
  // nothing is searched.
  const check = async (directories?: { name: string; url: string }[]) => {
    const { profiles, checked } = await world.call('directories.check', {
      siteUid,
      ...(directories && { directories }),
    });
    const found = profiles.map(({ directory_name: name, http_status, nap_match }) => {
      return [name, [http_status, nap_match]] as const;
    });
    return { checked, profiles, found: Object.fromEntries(found) };
  };
  const host = (name: string, pages: Record<string, () => Response>, robots = '') =>
    world.internet.host(name, ({ url }) => {
      const { pathname } = new URL(url);
      // An empty robots.txt bars nobody, and a path that isn't listed answers 404.
      return pathname === '/robots.txt'
        ? new Response(robots)
        : (pages[pathname]?.() ?? new Response('', { status: 404 }));
    });
  return { ...world, workspace, siteUid, check, host };
}

test("listings are found by the site's own links and in searches, and never made up", async () => {
  const { call, workspace, siteUid, check, host, internet } = await worldWithBusiness();
  // Belmont is a place name and is dropped before the search, or the rival's result there could
  // pass for a listing. Harbour Gas stays, and leads to the Localsearch page.
  for (const label of ['Belmont', 'Harbour Gas']) await call('locations.upsert', { siteUid, label });
  host('tidewell.example', {
    '/': () =>
      html(`<a rel="nofollow" href="https://www.yelp.com.au/biz/tidewell">Yelp</a><a href="/contact-us">Contact</a>
        <a href="https://www.hotfrog.com.au/">Hotfrog</a>`),
    '/contact-us': () =>
      html(
        '<script type="application/ld+json">{"sameAs":["https:\\/\\/www.productreview.com.au\\/listings\\/tidewell"]}</script>',
      ),
  });
  const seen = (title: string, url: string) => ({ title, url });
  insertRankObservations(workspace, [
    {
      ...{ siteUid, observedDate: '2026-11-20', kind: 'serp_google', queryText: 'plumber' },
      top3Competitors: [
        seen('Tidewell Plumbing - Geelong', 'https://www.truelocal.com.au/business/tidewell/geelong'),
        seen('Harbour Gas - Belmont', 'https://www.localsearch.com.au/profile/harbour-gas/belmont-vic/1'),
        seen('Rival Plumbing - Belmont', 'https://www.wordofmouth.com.au/reviews/rival'),
      ],
    },
  ]);
  upsertDirectoryProfile(workspace, {
    ...{ siteUid, directoryName: 'Chamber of Commerce', profileUrl: 'https://chamber.example/tidewell' },
    ...{ rating: 4.5, reviewCount: 12 },
  });
  host('www.yelp.com.au', { '/biz/tidewell': () => html(GOOD) }, 'User-agent: *\nDisallow: /');
  host('www.truelocal.com.au', { '/business/tidewell/geelong': () => new Response('', { status: 403 }) });
  // This redirect stays on its host and is followed, so the second page is judged. Its number ends
  // in 7777 instead of 0142, which gives 0.
  host('www.productreview.com.au', {
    '/listings/tidewell': () => Response.redirect('https://www.productreview.com.au/listings/new'),
    '/listings/new': () => html(GOOD.replace('0142', '7777')),
  });
  host('chamber.example', { '/tidewell': () => html(GOOD) });

  const { checked, found, profiles } = await check();
  // Three are unknown for different reasons: Yelp's robots.txt bars crawlers, True Local answers
  // 403, and Localsearch has no host here. The link to Hotfrog leads only to its home page and
  // makes no listing.
  expect(found).toEqual({
    'Chamber of Commerce': [200, 1],
    Localsearch: [null, null],
    ProductReview: [200, 0],
    'True Local': [null, null],
    Yelp: [null, null],
  });
  // Listings that couldn't be read count too, since their result is stored as well.
  expect(checked).toBe(5);
  // A check reads no ratings, so it passes the stored ones on when it saves its result.
  expect(profiles[0]).toMatchObject({ rating: 4.5, review_count: 12 });
  expect(profiles.find(({ nap_match }) => nap_match === 0)!.notes).toContain('(03) 5550 7777');
  expect(internet.asked.some(({ url }) => url === 'https://www.yelp.com.au/biz/tidewell')).toBe(false);
});

test("the owner's listings are checked where anybody may look, and what can't be read stays unknown", async () => {
  const { check, host, internet } = await worldWithBusiness();
  host('a.example', {
    '/inside': () => Response.redirect('https://inside.example/'),
    '/away': () => Response.redirect('https://elsewhere.example/'),
    '/broken': () => new Response('', { status: 500 }),
    '/file': () => new Response('%PDF', { headers: { 'content-type': 'application/pdf' } }),
  });
  // An address in a private network, which the guard blocks. The listing that names this host has
  // no status, while the one redirected to it keeps its 302.
  internet.leads('inside.example', '192.168.1.1');
  const listing = (name: string, url = `https://a.example/${name}`) => ({ name, url });
  const private_ = listing('private', 'https://inside.example/');
  const names = ['inside', 'away', 'broken', 'file', 'gone'];
  const { checked, found } = await check([...names.map((name) => listing(name)), private_]);
  expect(checked).toBe(6);
  expect(found).toEqual({
    ...{ inside: [302, null], away: [302, null], broken: [500, null], file: [200, null], gone: [404, null] },
    private: [null, null],
  });
  // Redirects to another host are not followed, so neither target is ever asked.
  expect(internet.asked.every(({ url }) => new URL(url).host === 'a.example')).toBe(true);
  // These are turned down before any visit: the first is neither http nor https, and the other two
  // don't parse as whole addresses.
  for (const url of ['file:///etc/passwd', 'a.example', '']) {
    await expect(check([listing('bad', url)])).rejects.toMatchObject({ code: 'invalid_input' });
  }
  expect(await check([])).toMatchObject({ checked: 0 });
});

test('a computer that is offline says so, rather than that there are no listings', async () => {
  const { check, internet } = await worldWithBusiness();
  // The connection is tested only once the search has found no listings, and that test fails
  // without this host.
  internet.remove('www.googleapis.com');
  await expect(check()).rejects.toThrow('This computer has no internet connection.');
});
