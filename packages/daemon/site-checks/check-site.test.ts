/*
 * Checks what a look at a site stores and tells, mostly through a whole run against a made-up
 * internet. A test gives a host its answers, has `runs.snapshot` look at the site, and reads the
 * result from the run, from `sites.health` or from the workspace's tables. Several tests change
 * what a host answers between two runs to follow a site over time, so the order of those changes
 * and runs is part of what they test. The test of the hotel's network calls the steps beneath a
 * run directly instead.
 */
import { gzipSync } from 'node:zlib';
import { expect, onTestFinished, test, vi } from 'vitest';
import { all } from '#engine/storage/query.ts';
import { listSiteCertificates } from '#engine/storage/workspace/site-certificates.ts';
import { getLatestSiteFetch } from '#engine/storage/workspace/site-fetches.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import type { Answer, HostOptions } from '#test/world/internet/internet.ts';
import { startWorld, type World } from '#test/world/world.ts';
import type { HttpFailure } from '../sources/http/http-failure.ts';
import { aiCrawlerAccess } from '../sources/web/robots-access.ts';
import { correctAddress } from './correct-address.ts';
import { fetchHomePage } from './fetch-home-page.ts';

const html = (head: string, headers = {}) =>
  new Response(`<!doctype html><head>${head}</head>`, {
    headers: { 'content-type': 'text/html', ...headers },
  });
const nothing = () => new Response('', { status: 404 });

/** A site with the given home page and files, and nothing else. */
function serving(home: () => Response, files: Record<string, () => Response> = {}): Answer {
  // Answers are functions because the body of a `Response` can be read only once, while a page may
  // be asked for again in a later run.
  return ({ url }) => {
    const { pathname } = new URL(url);
    return pathname === '/' ? home() : (files[pathname] ?? nothing)();
  };
}

/**
 * Stores a site and, when an answer is given, puts its host on the internet too. Without an answer
 * there is only the stored site, and a test can add the host later, after a run has missed it.
 */
function siteOf({ service, internet }: World, host: string, answer?: Answer, options?: HostOptions): string {
  if (answer) internet.host(host, answer, options);
  const url = `https://${host}`;
  // The slug is the host with dashes: moved.example becomes moved-example, which is how the Inbox
  // names it further down.
  return siteIn(service.context.stores.workspace, { slug: host.replaceAll('.', '-'), domain: host, url });
}

/**
 * The stream hands out another 100,000 bytes whenever its reader wants more and never closes. A
 * reader without a limit of its own would never come to an end.
 */
function endless(): Response {
  const page = Buffer.alloc(100_000, '<p>and so on</p>');
  return new Response(new ReadableStream({ pull: (stream) => stream.enqueue(page) }));
}

/**
 * The location is sent as it is given, so that a row can also use a relative one such as
 * /pages.xml, which the client has to resolve against the address it asked.
 */
const redirect = (location: string) => new Response(null, { status: 301, headers: { location } });
const plain = () => html('<title>Plumber</title>');

// `found` holds the outcome of the run, then state and detail of the checks `answering` and
// `indexable`. Where sitemaps are counted, the numbers show what is left out: /all.xml lists
// /pages.xml, which robots.txt names too, so its 2 pages count once and not as 4. In the row with
// too many, '012345' becomes six Sitemap lines, of which five are fetched. The sixth is left,
// `isCut` is true, and the words give no number although the other five could be counted.
test.each<[what: string, home: () => Response, files: Record<string, () => Response>, found: string[]]>([
  [
    'a plain page',
    plain,
    {},
    ['ok', 'ok: The home page answers.', 'ok: Search engines may list the home page. It has no sitemap.'],
  ],
  [
    'a page that asks to be left out, and mentions it in a comment',
    () => html('<!-- <meta name="robots" content="all"> --><META NAME="Robots" CONTENT="nofollow, NoIndex">'),
    {},
    [
      'ok',
      'ok: The home page answers.',
      'attention: The home page asks search engines to leave it out ("nofollow, NoIndex"). It has no sitemap.',
    ],
  ],
  [
    'headers that leave out another crawler only',
    () => html('', { 'x-robots-tag': 'otherbot: noindex, nofollow' }),
    {},
    ['ok', 'ok: The home page answers.', 'ok: Search engines may list the home page. It has no sitemap.'],
  ],
  [
    'headers that leave out everybody',
    () => html('', { 'x-robots-tag': 'max-snippet: 5, none' }),
    {},
    [
      'ok',
      'ok: The home page answers.',
      'attention: The header X-Robots-Tag of the home page asks search engines to leave it out ("max-snippet: 5, none"). It has no sitemap.',
    ],
  ],
  [
    'a robots.txt against search engines, and a sitemap where it says',
    plain,
    {
      '/robots.txt': () => new Response('User-agent: *\nDisallow: /\nSitemap: /pages.xml'),
      '/pages.xml': () => new Response('<urlset><url><loc>https://a.example/</loc></url></urlset>'),
    },
    [
      'ok',
      'ok: The home page answers.',
      'attention: robots.txt keeps search engines from reading the home page (line 2: "Disallow: /"). Its sitemap lists 1 page.',
    ],
  ],
  [
    'a robots.txt that names a list of sitemaps and one of those on it',
    plain,
    {
      '/robots.txt': () => new Response('Sitemap: /all.xml\nSitemap: /pages.xml'),
      '/all.xml': () => new Response('<sitemapindex><sitemap><loc>/pages.xml</loc></sitemap></sitemapindex>'),
      '/pages.xml': () => new Response('<urlset><url/><url/></urlset>'),
    },
    [
      'ok',
      'ok: The home page answers.',
      'ok: Search engines may list the home page. Its sitemap lists 2 pages.',
    ],
  ],
  [
    'a robots.txt that names a sitemap by its old address too',
    plain,
    {
      '/robots.txt': () => new Response('Sitemap: /old.xml\nSitemap: /pages.xml\nSitemap: /all.xml'),
      '/old.xml': () => redirect('/pages.xml'),
      '/all.xml': () => new Response('<sitemapindex><sitemap><loc>/pages.xml</loc></sitemap></sitemapindex>'),
      '/pages.xml': () => new Response('<urlset><url/><url/></urlset>'),
    },
    [
      'ok',
      'ok: The home page answers.',
      'ok: Search engines may list the home page. Its sitemap lists 2 pages.',
    ],
  ],
  [
    'a robots.txt that names more sitemaps than are fetched',
    plain,
    {
      '/robots.txt': () => new Response('012345'.replaceAll(/\d/g, 'Sitemap: /$&.xml\n')),
      ...Object.fromEntries([...'01234'].map((name) => [`/${name}.xml`, () => new Response('<urlset/>')])),
    },
    ['ok', 'ok: The home page answers.', 'ok: Search engines may list the home page. It has a sitemap.'],
  ],
  [
    'a robots.txt out of order',
    plain,
    { '/robots.txt': () => new Response('', { status: 503 }) },
    [
      'ok',
      'ok: The home page answers.',
      'attention: robots.txt answers with HTTP 503, and until it can be read search engines may hold off. It has no sitemap.',
    ],
  ],
  [
    'no page',
    nothing,
    {},
    [
      'ok',
      'attention: The home page answers with HTTP 404.',
      'attention: Search engines leave out a page that answers with HTTP 404. It has no sitemap.',
    ],
  ],
  [
    'a page that never ends',
    endless,
    { '/robots.txt': endless, '/sitemap.xml': endless, '/favicon.ico': endless },
    ['ok', 'ok: The home page answers.', 'ok: Search engines may list the home page. It has a sitemap.'],
  ],
  [
    'a page that closes none of its elements',
    () => html('<div>'.repeat(400_000)),
    {},
    ['ok', 'ok: The home page answers.', 'ok: Search engines may list the home page. It has no sitemap.'],
  ],
  [
    'a page and a sitemap packed to burst',
    () => new Response(gzipSync(Buffer.alloc(50_000_000)), { headers: { 'content-encoding': 'gzip' } }),
    { '/sitemap.xml': () => new Response(gzipSync(Buffer.alloc(50_000_000, '<urlset>'))) },
    ['ok', 'ok: The home page answers.', 'ok: Search engines may list the home page. It has a sitemap.'],
  ],
  [
    'a server out of order',
    () => new Response('', { status: 500 }),
    {},
    [
      'failed',
      'stopped: The site is out of order: it answers with HTTP 500.',
      'unknown: It has not been looked at yet.',
    ],
  ],
  [
    'a page that turns programs away',
    () => new Response('', { status: 403 }),
    {},
    [
      'ok',
      'attention: The site turned the check away (HTTP 403). Visitors may get in all the same.',
      "unknown: The site turned this check away (HTTP 403), so it can't be told. It has no sitemap.",
    ],
  ],
  [
    'a test for robots in place of all files',
    () => html('<title>Bot Verification</title>'),
    { '/sitemap.xml': () => html('<title>Bot Verification</title>') },
    [
      'ok',
      'ok: The home page answers.',
      "attention: The site turned this check away (HTTP 200), so it can't be told. Its sitemap could not be read.",
    ],
  ],
  [
    'a domain that somebody else has now',
    () => redirect('https://parking.example/'),
    {},
    [
      'ok',
      'ok: The home page answers, and leads to parking.example.',
      'attention: The home page leads to parking.example, which search engines list instead. It has no sitemap.',
    ],
  ],
  [
    'a page that still names the address at which it was tried out',
    () => html('<link rel="canonical" href="https://staging.shop.example/">'),
    {},
    [
      'ok',
      'ok: The home page answers.',
      'attention: The home page names staging.shop.example as its address, which search engines mostly list instead. It has no sitemap.',
    ],
  ],
  [
    'a page that names its own address in another spelling',
    () => html('<link rel="canonical" href="http://www.shop.example/home">'),
    {},
    ['ok', 'ok: The home page answers.', 'ok: Search engines may list the home page. It has no sitemap.'],
  ],
  [
    'a page that names two other addresses, neither of which counts',
    () =>
      html(
        '<link rel="canonical" href="https://a.example/"><link rel="canonical" href="https://b.example/">',
      ),
    {},
    ['ok', 'ok: The home page answers.', 'ok: Search engines may list the home page. It has no sitemap.'],
  ],
  [
    "a host's test for robots, which asks to be left out itself",
    () => new Response('<meta name="robots" content="noindex">', { status: 202 }),
    { '/robots.txt': () => new Response(''), '/sitemap.xml': () => new Response('', { status: 202 }) },
    [
      'ok',
      'ok: The home page answers.',
      "attention: The site turned this check away (HTTP 202), so it can't be told. Its sitemap could not be read.",
    ],
  ],
  [
    'a site that its host has suspended',
    () => redirect('/cgi-sys/suspendedpage.cgi'),
    { '/cgi-sys/suspendedpage.cgi': () => html('<title>Account Suspended</title>') },
    [
      'failed',
      'stopped: shop.example shows a notice of its host instead of its own pages: it may be suspended.',
      'unknown: It has not been looked at yet.',
    ],
  ],
  [
    'a suspended site whose address stays',
    () => html('<title>This Account has been suspended.</title>'),
    {},
    [
      'failed',
      'stopped: shop.example shows a notice of its host instead of its own pages: it may be suspended.',
      'unknown: It has not been looked at yet.',
    ],
  ],
  [
    'a business that sells suspended ceilings',
    () => redirect('/suspended/'),
    { '/suspended/': () => html('<title>Suspended ceilings</title>') },
    ['ok', 'ok: The home page answers.', 'ok: Search engines may list the home page. It has no sitemap.'],
  ],
  [
    'redirects in a circle',
    () => redirect('/'),
    {},
    ['failed', 'stopped: shop.example redirects too many times.', 'unknown: It has not been looked at yet.'],
  ],
  [
    'a redirect into this computer',
    () => redirect('http://127.0.0.1:8080/admin'),
    {},
    [
      'failed',
      'stopped: 127.0.0.1 is on a private network, where Drumel fetches nothing.',
      'unknown: It has not been looked at yet.',
    ],
  ],
])('%s', async (_what, home, files, found) => {
  const world = await startWorld();
  const siteUid = siteOf(world, 'shop.example', serving(home, files));
  // The row about a domain that somebody else has now leads here. The redirect needs a host that
  // answers, or the run would fail instead of telling where the page leads.
  world.internet.host('parking.example', serving(plain));
  const { result } = await world.call('runs.snapshot', { siteUid });
  const { sites } = await world.call('sites.health', { siteUid });
  // Gives a check in the form that the rows use, as in 'ok: The home page answers.' A missing site
  // or check throws here, which fails the row as well.
  const check = (key: string) => {
    const { state, detail } = sites[0]!.checks.find((each) => each.key === key)!;
    return `${state}: ${detail}`;
  };
  // Where the run fails, `indexable` stays unknown: a site without a usable home page goes through
  // `unreachable`, which saves nothing about indexing.
  expect([result!.outcome, check('answering'), check('indexable')]).toEqual(found);
});

test('a site without a good certificate is unreachable, and is told why', async () => {
  const world = await startWorld();
  const { workspace } = world.service.context.stores;
  // A date without a time is read as midnight in UTC, whatever the computer's time zone. The
  // stored `not_after` below relies on that.
  const ended = siteOf(world, 'ended.example', serving(plain), { notAfter: new Date('2026-03-01') });
  const foreign = siteOf(world, 'foreign.example', serving(plain), { isTrusted: false });
  const { result } = await world.call('runs.snapshot');
  const cannotBeTrusted = (host: string) => `${host} offers no secure connection that can be trusted.`;
  // The first sentence is the message of the failed request, the second comes from
  // `certificateProblem`. The foreign certificate has nothing wrong with its dates, so it gets the
  // last sentence, which covers the remaining causes.
  expect(result!.sites.map(({ siteUid, errors }) => [siteUid, errors])).toEqual([
    [ended, [`${cannotBeTrusted('ended.example')} Its certificate ended on 1 Mar 2026.`]],
    [
      foreign,
      [
        `${cannotBeTrusted('foreign.example')} Its certificate is for another name, is sent without its chain, or comes from nobody that browsers trust.`,
      ],
    ],
  ]);
  // The certificate is stored although the site counts as unreachable: after a `tls_failure` it is
  // fetched on its own, also when it is a bad one.
  expect(listSiteCertificates(workspace, ended)).toMatchObject([
    { host: 'ended.example', not_after: '2026-03-01T00:00:00Z' },
  ]);
  const { sites } = await world.call('sites.health', { siteUid: ended });
  expect(sites[0]!.problems).toMatchObject([
    { kind: 'site_unreachable', detail: expect.stringContaining('could not be reached (tls_failure)') },
  ]);

  // Without options the host has a good certificate again. One run that gets an answer must be
  // enough to take the problem away, with no one closing it by hand.
  world.internet.host('ended.example', serving(plain));
  await world.call('runs.snapshot', { siteUid: ended });
  expect((await world.call('sites.health', { siteUid: ended })).sites).toMatchObject([
    { state: 'ok', problems: [] },
  ]);
});

test('a site that only answers with www. or without https is found there, and one that has answered stays where it is', async () => {
  const world = await startWorld();
  const { workspace } = world.service.context.stores;
  const added = (host: string) => siteOf(world, host);
  // The computed keys store the sites while the object is built, and each value is the address
  // that the site should have in the end. Only moved.example has a host at this point.
  const sites = {
    [added('a.example')]: 'https://www.a.example',
    [added('www.b.example')]: 'https://b.example',
    [added('c.example')]: 'http://c.example',
    [added('d.example')]: 'http://www.d.example',
    [added('nowhere.example')]: 'https://nowhere.example',
    [siteOf(world, 'moved.example', serving(plain))]: 'https://moved.example',
  };
  // This first run matters for moved.example alone: it answers once, and from then on its address
  // has to stay. The others fail here and have never answered when the second run comes.
  await world.call('runs.snapshot');
  world.internet.remove('moved.example');
  for (const host of ['www.a.example', 'b.example', 'www.moved.example']) {
    world.internet.host(host, serving(plain));
  }
  for (const host of ['c.example', 'www.d.example']) {
    world.internet.host(host, serving(plain), { isSecure: false });
  }
  const { result } = await world.call('runs.snapshot');
  const status = new Map(result!.sites.map((site) => [site.siteUid, site.status]));
  for (const [siteUid, url] of Object.entries(sites)) {
    // The expected address also tells the expected status: the two that contain nowhere or moved
    // keep their address and fail, the other four are corrected and answer within the same run.
    expect(getSite(workspace, siteUid)!.url).toBe(url);
    expect(status.get(siteUid)).toBe(/nowhere|moved/.test(url) ? 'failed' : 'ok');
  }
  // The four that were corrected also went without an answer in the first run. They must be gone
  // from here, since an answer at the new address clears what was recorded under the old one.
  const unreachable = all<{ site_slug: string }>(
    workspace.db,
    `SELECT site_slug FROM v_triage_inbox WHERE kind = 'site_unreachable'`,
  );
  // The query sets no order, so the slugs are sorted before they are compared.
  expect(unreachable.map(({ site_slug }) => site_slug).toSorted()).toEqual([
    'moved-example',
    'nowhere-example',
  ]);
});

test("the sign-in page of a hotel's network is never taken for a site", async () => {
  const world = await startWorld();
  const service = world.service.context;
  // Nothing aborts this signal. The functions called below just need one.
  const { signal } = new AbortController();
  const site = getSite(service.stores.workspace, siteOf(world, 'new.example'))!;
  world.internet.remove('www.googleapis.com');
  world.internet.host('new.example', serving(plain), { isSecure: false });
  // Called step by step, because `checkSite` would go on after the null and throw that this
  // computer is offline. The test is about the address alone.
  const failure = await fetchHomePage(service, site, signal);
  expect(await correctAddress(site, failure as HttpFailure, { service, signal })).toBeNull();
});

test('what the home page does wrong stands in the Inbox once, until it is put right', async () => {
  const world = await startWorld();
  const { workspace } = world.service.context.stores;
  const siteUid = siteOf(
    world,
    'shop.example',
    serving(() => html('<meta name="googlebot" content="none">')),
  );
  await world.call('runs.snapshot', { siteUid });
  // The second run finds the same thing again. The entry's id is made of the site and the kind of
  // finding, without the run, so there is still one entry.
  await world.call('runs.snapshot', { siteUid });
  const entries = () => all(workspace.db, 'SELECT triage_id, severity, kind FROM v_triage_inbox');
  expect(entries()).toEqual([
    { triage_id: `finding:${siteUid}:health:noindex`, severity: 'high', kind: 'site_regression' },
  ]);
  // A page that turns the check away and asks to be left out itself. What it says about robots
  // holds for this notice, not for the home page.
  const areYouHuman = () => new Response('<meta name="robots" content="noindex,nofollow">', { status: 403 });
  world.internet.host('shop.example', serving(areYouHuman));
  await world.call('runs.snapshot', { siteUid });
  // The refusal doesn't show whether the home page still has its noindex, so that entry stays and
  // a second one joins it.
  expect(entries()).toHaveLength(2);
  world.internet.host('shop.example', serving(nothing));
  await world.call('runs.snapshot', { siteUid });
  // A 404 is an answer of the site itself and carries no noindex. That entry is closed, and the
  // one about the HTTP error is left.
  expect(entries()).toMatchObject([{ triage_id: `finding:${siteUid}:health:http_error` }]);
  world.internet.host('shop.example', serving(areYouHuman));
  await world.call('runs.snapshot', { siteUid });
  // The same refusal as before, but now with no noindex entry to keep. Its own meta tag must not
  // open one, so there is one entry here where there were two above.
  expect(entries()).toMatchObject([{ triage_id: `finding:${siteUid}:health:http_error` }]);
});

test('a sitemap that there was no time for is not told to be missing', async () => {
  // Taken before the spy is in place. The mock hands all other waits on to it, and would call
  // itself without end if it went through `AbortSignal.timeout` again.
  const timeout = AbortSignal.timeout.bind(AbortSignal);
  const soon = vi.spyOn(AbortSignal, 'timeout');
  // What all sitemaps of a site together may take.
  const time = new AbortController();
  // The limit is recognised by its number alone, so 30_000 has to stay equal to `LONGEST_MS` in
  // check-sitemaps.ts. If only one of them changes, the abort below no longer reaches the
  // sitemaps.
  soon.mockImplementation((milliseconds) => (milliseconds === 30_000 ? time.signal : timeout(milliseconds)));
  // Registered before anything can fail, so that the real `timeout` is also back for later tests
  // when this one breaks off.
  onTestFinished(() => soon.mockRestore());
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const listsSilentOne = '<sitemapindex><sitemap><loc>/silent.xml</loc></sitemap></sitemapindex>';
  const answer = serving(plain, {
    '/robots.txt': () => new Response('Sitemap: /all.xml\nSitemap: /news.xml'),
    '/all.xml': () => new Response(listsSilentOne),
    '/news.xml': () => new Response('<urlset/>'),
  });
  const siteUid = siteOf(world, 'shop.example', (request) => {
    if (!request.url.endsWith('/silent.xml')) return answer(request);
    // The time runs out at the very moment when the listed sitemap is asked for, without any
    // waiting. The error is of the kind that a real timeout gives as its reason.
    time.abort(new DOMException('The time is up.', 'TimeoutError'));
    // Never settles, so only the aborted signal can end this request.
    return new Promise(() => {});
  });
  await world.call('runs.snapshot', { siteUid });
  const fetched = all(workspace.db, `SELECT url, error FROM site_fetches WHERE target = 'sitemap'`);
  // /all.xml was read before the time was up, so it is stored without an error, just without a
  // count of pages. The loop then stops before /news.xml, which gets no row that could be taken
  // for a missing file. /silent.xml has none either, as listed sitemaps are only counted.
  expect(fetched).toEqual([{ url: 'https://shop.example/all.xml', error: null }]);
});

test('what robots.txt says to AI crawlers is told from what was stored', async () => {
  const world = await startWorld();
  // User-agent lines that follow each other share the rules after them, so GPTBot is kept out
  // although CCBot stands in between. ClaudeBot isn't named and falls under the asterisk, which
  // closes /cart but not the home page.
  const rules = 'User-agent: GPTBot\nUser-agent: CCBot\nDisallow: /\n\nUser-agent: *\nDisallow: /cart';
  const siteUid = siteOf(world, 'shop.example', serving(plain, { '/robots.txt': () => new Response(rules) }));
  await world.call('runs.snapshot', { siteUid });
  // `aiCrawlerAccess` gets the stored row and asks the site for nothing, which is why a changed
  // copy of that row is enough to try another answer below.
  const robots = getLatestSiteFetch(world.service.context.stores.workspace, siteUid, 'robots')!;
  expect(aiCrawlerAccess(robots, 'https://shop.example')).toEqual(
    expect.arrayContaining([
      { bot: 'GPTBot', allowed: false, rule: 'Disallow: /' },
      { bot: 'ClaudeBot', allowed: true, rule: null },
    ]),
  );
  // With a 503 the rules aren't known, whatever the body says. So `allowed` is null, neither true
  // nor false, although the same text kept GPTBot out a moment ago. The index relies on GPTBot
  // being first in the list.
  expect(aiCrawlerAccess({ ...robots, http_status: 503 }, 'https://shop.example')[0]).toEqual({
    bot: 'GPTBot',
    allowed: null,
    rule: null,
  });
});

test('a site has the first of its icons that is a picture, and keeps it', async () => {
  const world = await startWorld();
  // Just the beginning of a PNG, with `pixels` put in twice at its end. The bytes of /huge.png
  // differ from those of the good icon in nothing but this value, and it has to be passed over for
  // that.
  const pngOf = (pixels: string) => Buffer.from(`89504e470d0a1a0a0000000d49484452${pixels}${pixels}`, 'hex');
  const png = pngOf('00000020');
  // With the base of the page, a.png means /img/a.png, while the addresses that begin with a slash
  // ignore the folder. That file holds an SVG with a script under the type of a PNG and must not
  // become the icon.
  const icons =
    '<link rel="icon" href="/huge.png"><link rel="apple-touch-icon" href="/touch.png"><link rel="shortcut icon" href="a.png">';
  const siteUid = siteOf(
    world,
    'shop.example',
    serving(() => html(`<base href="/img/"><link rel="icon" href="/x.svg" type="image/svg+xml">${icons}`), {
      '/img/a.png': () => new Response('<svg onload="x()"/>', { headers: { 'content-type': 'image/png' } }),
      '/huge.png': () => new Response(pngOf('000055f0')),
      '/touch.png': () => new Response(png, { headers: { 'content-type': 'text/plain' } }),
    }),
  );
  const icon = () => world.call('sites.favicon', { siteUid });
  expect(await icon()).toBeNull();
  await world.call('runs.snapshot', { siteUid });
  // /touch.png is sent as text/plain and still comes out as image/png, so the type is told from
  // the bytes and not from the header.
  const found = { contentType: 'image/png', dataBase64: png.toString('base64') };
  expect(await icon()).toMatchObject(found);
  // This page names no icon, and /favicon.ico answers with 404. A run that finds none must leave
  // the stored one in place.
  world.internet.host('shop.example', serving(plain));
  await world.call('runs.snapshot', { siteUid });
  expect(await icon()).toMatchObject(found);
});
