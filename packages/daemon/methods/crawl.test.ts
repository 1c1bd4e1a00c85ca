/*
 * Runs whole crawls against a made-up internet and checks what the daemon stores and tells
 * afterwards. Each test starts its own world, puts a site in it with `siteWith` and calls
 * `crawl.run`; what came of it is then mostly read from the stores or asked of methods such as
 * `sites.health`. Pages are looked up anew at each request, so several tests change their `pages`
 * object between crawls, or during one, to let the site change. With `async: false` the call
 * answers once the crawl is over; without it, the crawl is still going when the answer comes.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { listCollectionRuns } from '#engine/storage/workspace/collection-runs.ts';
import { listCrawlFindings, replaceFindingsForKind } from '#engine/storage/workspace/crawl-findings.ts';
import {
  listLatestPageContentHashes,
  listPageContentHashes,
} from '#engine/storage/workspace/page-content-hashes.ts';
import type { SiteInput } from '#engine/storage/workspace/upsert-site.ts';
import { sum } from '#shared/sum.ts';
import { processorTime } from '#test/support/processor-time.ts';
import { addSearchDays } from '#test/support/searched-site.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { refusals } from '#test/world/google/refusals.ts';
import { everyDay, type StandInProperty } from '#test/world/google/search-console.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { startWorld, type World } from '#test/world/world.ts';

const HOST = 'northside.com.au';
/**
 * Eighty different words, from `word0` to `word79`: enough text for a crawl to notice when only a
 * script brings it.
 */
const WORDS = Array.from({ length: 80 }, (_, index) => `word${index}`).join(' ');

/**
 * Keyed by path and query together, as in `/?page_id=2`. A string is served as HTML with status
 * 200; a function makes its own answer and runs again at each request, so it can count, change its
 * mind or alter other pages.
 */
type Pages = Record<string, string | (() => Response)>;

/** A site on the internet and in the workspace. */
function siteWith(
  world: World,
  pages: Pages,
  robots: () => Response = () => new Response(''),
  more: Partial<SiteInput> = {},
): string {
  // The handler keeps the `pages` object itself and no copy of it. A test that assigns to
  // `pages['/a']` later changes what the next request for it gets.
  world.internet.host(HOST, ({ url }) => {
    const { pathname, search } = new URL(url);
    // Comes before the lookup, so an entry for `/robots.txt` among the pages would have no effect.
    if (pathname === '/robots.txt') return robots();
    const page = pages[pathname + search];
    if (page === undefined) return new Response('Gone', { status: 404 });
    if (typeof page !== 'string') return page();
    return new Response(page, { headers: { 'content-type': 'text/html; charset=utf-8' } });
  });
  // `more` is spread last and can thus replace the URL as well as add fields such as
  // `gsc_property`.
  return siteIn(world.service.context.stores.workspace, { url: `https://${HOST}`, ...more });
}

/**
 * A page with nothing wrong in its head: title, description and heading are all there, and the
 * description differs wherever the title does. Tests that want a fault leave this helper out or
 * give two pages the same title.
 */
const page = (title: string, body: string) =>
  `<title>${title}</title><meta name="description" content="Of ${title}"><h1>${title}</h1>${body}`;

const links = (...paths: string[]) => paths.map((path) => `<a href="${path}">See</a>`).join(' ');

// Four pages count as read: `/`, `/menu`, `/a|b` and `/late`. The last is linked only by what the
// script writes into `/menu`, so it is found only if the page is also run in a browser. `/gone`
// answers 404, `/shut/` is forbidden by robots.txt, and `/old` and `/round` are redirects, the
// second one to itself.
test('a crawl reads the pages that robots.txt allows, as served and as shown, and stores what is wrong', async () => {
  const world = await startWorld({ dueTasks: [] });
  const siteUid = siteWith(
    world,
    {
      '/': page(
        'Home',
        links(
          '/menu',
          '/old',
          '/gone',
          '/round',
          '/a|b',
          '/shut/',
          'https://elsewhere.example/',
          '/menu#top',
        ),
      ),
      '/menu': page('Menu', `<div id="menu"></div><script src="/menu.js"></script>${links('/')}`),
      '/a|b': page('A or B', '<script></script>'),
      '/old': () => Response.redirect(`https://${HOST}/menu`),
      '/round': () => Response.redirect(`https://${HOST}/round`),
      '/shut/': page('Shut', ''),
      '/late': '<title>Menu</title><h1>Menu</h1>',
      '/menu.js': () =>
        new Response(
          `fetch('/moved.json').then((answer) => answer.text()).then(async (text) => {
             // As on a busy computer, it takes its time before it asks for more.
             for (const until = performance.now() + 500; performance.now() < until; );
             await fetch('/menu.json');
             menu.innerHTML = text + '<a href="/late">Late</a>';
           });
           for (const url of ['http://127.0.0.1:9/', 'https://inside.example/'])
             document.head.append(Object.assign(document.createElement('script'), { src: url }));`,
          { headers: { 'content-type': 'text/javascript' } },
        ),
      '/moved.json': () => new Response(null, { status: 302, headers: { location: '/menu.json' } }),
      '/menu.json': () => new Response(WORDS),
    },
    () => new Response('User-agent: *\nDisallow: /shut/'),
  );
  // Lets a name that looks public lead into a private network. The script of `/menu` asks for this
  // host and for the computer's own loopback address, and the crawl has to complete in spite of
  // both.
  world.internet.leads('inside.example', '192.168.1.1');

  const { job, result } = await world.call('crawl.run', { siteUid, async: false });
  expect(job.error).toBeNull();
  expect(result).toMatchObject({
    status: 'ok',
    outcome: 'completed',
    pagesCrawled: 4,
    domDiffGapsCount: 1,
    redirectDuplicateCount: 2,
  });
  const { workspace } = world.service.context.stores;
  const found = listCrawlFindings(workspace, siteUid, { findingKind: 'crawl' });
  // Rule and address are joined into one line and sorted, so the order in which pages were read
  // doesn't matter. `/late` appears twice: it has the title of `/menu` and no description. `/menu`
  // is told for `scripted_text`, as its eighty words come only from the script.
  expect(
    found.map(({ page_url, evidence_json }) => `${JSON.parse(evidence_json).rule} ${page_url}`).sort(),
  ).toEqual([
    `broken_link https://${HOST}/`,
    `duplicate_title https://${HOST}/late`,
    `duplicate_title https://${HOST}/menu`,
    `missing_description https://${HOST}/late`,
    `redirect_chain https://${HOST}/`,
    `scripted_text https://${HOST}/menu`,
  ]);
  expect(result!.findingsStored).toBe(found.length);
  // The links are stored sorted and without doubles: `/menu#top` falls together with `/menu`, and
  // the link to another host is left out. `/shut/` stays in the list, since a link to it exists
  // even though the page may not be read.
  expect(listLatestPageContentHashes(workspace, siteUid)[0]).toMatchObject({
    page_url: `https://${HOST}/`,
    http_status: 200,
    title: 'Home',
    h1: 'Home',
    raw_visible_text_sha256: expect.stringMatching(/^\w{64}$/),
    internal_links_json: '["/a|b","/gone","/menu","/old","/round","/shut/"]',
  });
  expect(listCollectionRuns(workspace, siteUid)[0]).toMatchObject({ run_kind: 'full_audit', status: 'ok' });
  const asked = world.internet.asked.map(({ url }) => new URL(url).pathname);
  expect(asked).toContain('/menu.json');
  expect(asked).not.toContain('/shut/');
  // One request has to do for `/menu`, although the home page links to it twice, `/old` redirects
  // to it, and it is both read as served and shown in a browser.
  expect(asked.filter((path) => path === '/menu')).toHaveLength(1);
});

// Each case ends without a single page read. `null` in place of pages takes the host off the
// internet altogether, and the last column is what the user must be able to read about it. A
// robots.txt that forbids everything is no failure: that crawl completes, but only as `partial`.
test.each<[string, Pages | null, robots: () => Response, result: object, told: RegExp]>([
  [
    'a robots.txt out of order',
    { '/': page('Home', '') },
    () => new Response('', { status: 500 }),
    { status: 'failed', outcome: 'robots_unavailable' },
    /robots\.txt could not be read/,
  ],
  [
    'a robots.txt that shuts crawlers out',
    { '/': page('Home', '') },
    () => new Response('User-agent: *\nDisallow: /'),
    { status: 'partial', outcome: 'completed' },
    /keeps crawlers out/,
  ],
  [
    'a home page out of order',
    { '/': () => new Response('', { status: 500 }) },
    () => new Response(''),
    { status: 'failed', outcome: 'site_unreachable' },
    /HTTP 500/,
  ],
  [
    "a host's test for robots",
    { '/': () => new Response('<meta name="robots" content="noindex">', { status: 202 }) },
    () => new Response(''),
    { status: 'failed', outcome: 'site_unreachable' },
    /HTTP 202/,
  ],
  [
    'a home page that leads elsewhere',
    { '/': () => Response.redirect('https://parked.example/') },
    () => new Response(''),
    { status: 'failed', outcome: 'site_unreachable' },
    /no page of this site/,
  ],
  [
    'a host that is gone',
    null,
    () => new Response(''),
    { status: 'failed', outcome: 'site_unreachable' },
    /could not be found/,
  ],
])(
  '%s is told as such, and what was known of the pages stays',
  async (_what, pages, robots, result, told) => {
    const world = await startWorld({ dueTasks: [] });
    const { workspace } = world.service.context.stores;
    const siteUid = siteWith(world, pages ?? {}, robots);
    // `siteWith` has just registered the host, so it can be removed only after that call.
    if (!pages) world.internet.remove(HOST);
    // Stands for the outcome of an earlier crawl. A crawl that read nothing knows nothing new
    // about the home page, so this one finding must still be there afterwards, while the crawl
    // itself reports 0 stored.
    replaceFindingsForKind(workspace, siteUid, 'crawl', [
      { pageUrl: `https://${HOST}/`, severity: 'medium', title: 'The page has no title', detail: '' },
    ]);
    const answer = await world.call('crawl.run', { siteUid, async: false });
    expect(answer.result).toMatchObject({ ...result, pagesCrawled: 0, findingsStored: 0 });
    expect(listCrawlFindings(workspace, siteUid)).toHaveLength(1);
    const { sites } = await world.call('sites.health');
    expect(sites[0]!.checks.find(({ key }) => key === 'crawl')!.detail).toMatch(told);
  },
);

// The two findings are the broken link to `/gone` and the page `/lonely`, which no page links to.
// The crawl can know of `/lonely` only from the search data, so the source has to be activated and
// filled before it runs.
test('the crawl is told with all that it found, also the pages that people search for and nothing links to', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { stores } = world.service.context;
  const others = ['/a', '/b', '/c', '/d'];
  const property = `sc-domain:${HOST}`;
  const siteUid = siteWith(
    world,
    {
      '/': page('Home', links('/gone', ...others)),
      ...Object.fromEntries(others.map((path) => [path, page(path, '')])),
      '/lonely': page('Lonely', ''),
    },
    undefined,
    { gsc_property: property },
  );
  activateSource(stores.gsc, siteUid, property);
  // Four clicks a day over 28 days make 112, all of them on `/lonely`.
  const day = () => ({ clicks: 4, pages: { '/lonely': 4 } });
  addSearchDays(stores, siteUid, `https://${HOST}`, { last: '2026-12-04', count: 28, day });
  const { result } = await world.call('crawl.run', { siteUid, async: false });
  expect(result).toMatchObject({ linkStarvationCount: 1, findingsStored: 2 });
  const { sites } = await world.call('sites.health');
  const { detail } = sites[0]!.checks.find(({ key }) => key === 'crawl')!;
  expect(detail).toBe('The last crawl went through, with 2 findings.');
  // The same two findings have to show up as pending actions in the portfolio.
  expect((await world.call('portfolio.list')).rows).toMatchObject([{ pending_actions: 2 }]);
});

// Each page here resembles a fault: a cookie dialog brings eighty words by script, the e-mail link
// leads to a path that answers 404, `/thanks` has no title and asks not to be indexed, and the
// further pages of the blog share the title “News”. None of it may be told. All seven pages are
// still read.
test('a crawl finds nothing wrong with what is usual on well-kept sites', async () => {
  const world = await startWorld({ dueTasks: [] });
  let isBusy = true;
  // The doubled backslashes leave `\"` in the served script, where the markup stands inside a
  // double-quoted string. With plain quotes the string would end at `role=` and the script would
  // not run.
  const cookies = `<div role=\\"dialog\\"><p>We use cookies. ${WORDS}</p></div>`;
  const siteUid = siteWith(world, {
    '/': page(
      'Home',
      `<p>${WORDS}</p><a href="/cdn-cgi/l/email-protection#a1">[email protected]</a>
       ${links('/thanks', '/blog/', '/busy')}<script src="/cookies.js"></script>`,
    ),
    '/cookies.js': () =>
      new Response(`document.body.insertAdjacentHTML('beforeend', "${cookies}")`, {
        headers: { 'content-type': 'text/javascript' },
      }),
    '/thanks': '<meta name="robots" content="noindex">Thanks',
    '/blog/': page('News', links('/blog/page/2/', '/blog/3?e-page-1a2b=2', '/blog/index.php?cat=all&page=4')),
    '/blog/page/2/': page('News', ''),
    '/blog/3?e-page-1a2b=2': page('News', ''),
    '/blog/index.php?cat=all&page=4': page('News', ''),
    '/busy': () => {
      // The answer is chosen before the timer starts, so the first request gets the 503. Only a
      // request more than five seconds later gets the page, which means that the crawl has to come
      // back to it after a while. `setTimeout` is the global one here; the promise version is
      // imported as `pause`.
      const answer = isBusy
        ? new Response('', { status: 503 })
        : new Response(page('Busy', ''), { headers: { 'content-type': 'text/html' } });
      setTimeout(() => (isBusy = false), 5_000);
      return answer;
    },
  });
  const { result } = await world.call('crawl.run', { siteUid, async: false });
  const found = listCrawlFindings(world.service.context.stores.workspace, siteUid);
  // Compared as readable lines, so that a failure shows at once which finding was one too many.
  expect(found.map(({ title, page_url }) => `${title}: ${page_url}`)).toEqual([]);
  expect(result).toMatchObject({ status: 'ok', pagesCrawled: 7 });
});

// The counterpart of the test before. A fixed box with a cookie link holds the whole text of the
// page, two pages that differ only in `page_id` share a title, and a page about suspended ceilings
// has the word “suspended” in its address and title. None of this may pass for a cookie notice, a
// paged list or a suspended site.
test('a crawl still tells of faults that look like what is usual', async () => {
  const world = await startWorld({ dueTasks: [] });
  // Twice the eighty words, so 160 that the served HTML lacks. The link to `/cookies` also comes
  // only with the script.
  const whole = `<div style=\\"position: fixed\\"><p>${WORDS} ${WORDS}</p><a href=\\"/cookies\\">Cookie policy</a></div>`;
  const siteUid = siteWith(world, {
    '/': page(
      'Home',
      `${links('/?page_id=2', '/?page_id=3', '/suspended/')}<script src="/whole.js"></script>`,
    ),
    '/whole.js': () =>
      new Response(`document.body.insertAdjacentHTML('beforeend', "${whole}")`, {
        headers: { 'content-type': 'text/javascript' },
      }),
    '/?page_id=2': page('Ceilings', ''),
    '/?page_id=3': page('Ceilings', ''),
    '/suspended/': page('Suspended ceilings', links('/gone')),
    '/cookies': page('Cookies', ''),
  });
  await world.call('crawl.run', { siteUid, async: false });
  const found = listCrawlFindings(world.service.context.stores.workspace, siteUid);
  // Both ends of a shared title are told, each naming the other. The curly quote sorts after all
  // ASCII letters, which puts these two last.
  expect(found.map(({ detail }) => detail).sort()).toEqual([
    expect.stringContaining('words are missing from its HTML'),
    'It links to /gone.',
    '“Ceilings” is also the title of /?page_id=2.',
    '“Ceilings” is also the title of /?page_id=3.',
  ]);
});

// A finding may go only when its page was read again and the fault is no longer there. Neither a
// failed connection, nor a 403, nor a page limit is proof of that.
test('a crawl leaves alone what an earlier one found on pages that it didn’t see', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const pages: Pages = { '/': page('Home', links('/a', '/b')), '/a': '<p>A</p>', '/b': '<p>B</p>' };
  const siteUid = siteWith(world, pages);
  const untitled = () =>
    listCrawlFindings(workspace, siteUid)
      .filter(({ evidence_json }) => JSON.parse(evidence_json).rule === 'missing_title')
      .map(({ page_url }) => new URL(page_url).pathname)
      .sort();
  await world.call('crawl.run', { siteUid, async: false });
  expect(untitled()).toEqual(['/a', '/b']);
  // The first answer is a connection that fails, the second a server that refuses. `/a` can't be
  // judged in either case, so its old finding stays, while `/b` is read again and still has no
  // title.
  for (const answer of [() => Response.error(), () => new Response('', { status: 403 })]) {
    pages['/a'] = answer;
    await world.call('crawl.run', { siteUid, async: false });
    expect(untitled()).toEqual(['/a', '/b']);
  }
  pages['/a'] = page('A', '');
  pages['/b'] = page('B', '');
  // Both titles are mended by now, but with two pages allowed the crawl reads `/` and `/a` only.
  // The finding on `/b` is out of date and stays until a crawl finds that out.
  await world.call('crawl.run', { siteUid, async: false, maxPages: 2 });
  expect(untitled()).toEqual(['/b']);
  // A later day, with the same limit of two pages. This time the finding on `/b` has to go as
  // well, so a small limit doesn't keep an old finding forever.
  world.clock.set('2027-01-10T00:00:00Z');
  await world.call('crawl.run', { siteUid, async: false, maxPages: 2 });
  expect(untitled()).toEqual([]);
});

// Pages that answer with an error don't use up the limit: with `maxPages: 6`, six pages are read
// and all nine broken ones are told besides. `/busy` fails only once and must not be among them.
test('a short crawl of a large site tells of pages that are out of order for more than a moment, and reads as many others', async () => {
  const world = await startWorld({ dueTasks: [] });
  const others = Array.from({ length: 12 }, (_, index) => `/page-${index}`);
  const broken = Array.from({ length: 9 }, (_, index) => `/broken-${index}`);
  let isBusy = true;
  const siteUid = siteWith(world, {
    '/': page(
      'Home',
      links('/busy', ...others.flatMap((path, at) => [...broken.slice(at * 3, at * 3 + 3), path])),
    ),
    ...Object.fromEntries(others.map((path) => [path, page(path, '')])),
    ...Object.fromEntries(broken.map((path) => [path, () => new Response('', { status: 500 })])),
    '/busy': () => {
      // The status is taken before the flag is cleared, so the first request gets 503 and any
      // later one 200.
      const status = isBusy ? 503 : 200;
      isBusy = false;
      return new Response(page('Busy', ''), { status, headers: { 'content-type': 'text/html' } });
    },
  });
  const { result } = await world.call('crawl.run', { siteUid, async: false, maxPages: 6 });
  const found = listCrawlFindings(world.service.context.stores.workspace, siteUid);
  expect(found.map(({ detail, page_url }) => `${new URL(page_url).pathname}: ${detail}`).sort()).toEqual(
    broken.map((path) => `${path}: It answers with HTTP 500.`),
  );
  expect(result).toMatchObject({ pagesCrawled: 6 });
});

test('a crawl during which this computer goes offline says nothing about the site', async () => {
  const world = await startWorld({ dueTasks: [] });
  const others = Array.from({ length: 6 }, (_, place) => `/${place}`);
  const siteUid = siteWith(world, {
    '/': page('Home', links('/last', ...others)),
    '/last': () => {
      // Google's host goes away together with the site. If only the site were gone, the crawl
      // would blame the site, as in the case “a host that is gone” above; here it has to report
      // `offline`.
      world.internet.remove(HOST);
      world.internet.remove('www.googleapis.com');
      return new Response(page('Last', ''), { headers: { 'content-type': 'text/html' } });
    },
  });
  await world.call('crawl.run', { siteUid, async: false });
  const { workspace } = world.service.context.stores;
  const [run] = listCollectionRuns(workspace, siteUid);
  expect(run).toMatchObject({ status: 'failed', summary_json: expect.stringContaining('"offline"') });
  // The home page and `/last` were read before the line went dead, and what was read of them is
  // kept though the run failed.
  expect(listLatestPageContentHashes(workspace, siteUid)).toHaveLength(2);
});

// Six refusals in a row don't end the first crawl: it goes on to `/about`, which is linked after
// them, and counts two pages.
test('pages for members only keep no crawl from the others, unless the whole site is shut by then', async () => {
  const world = await startWorld({ dueTasks: [] });
  const shut = () => new Response('', { status: 403 });
  const members = Array.from({ length: 6 }, (_, place) => `/members/${place}`);
  const pages: Pages = {
    '/': page('Club', links(...members, '/about')),
    '/about': page('About', ''),
    ...Object.fromEntries(members.map((path) => [path, shut])),
  };
  const siteUid = siteWith(world, pages);
  const crawl = async () => (await world.call('crawl.run', { siteUid, async: false })).result;
  expect(await crawl()).toMatchObject({ status: 'ok', pagesCrawled: 2 });
  // The home page has been read by the time this runs, and refuses from here on. Now the refusals
  // do concern the whole site, so the crawl ends as `partial` with the home page alone, and
  // `/about` isn't read although it would still answer.
  pages['/members/4'] = () => {
    pages['/'] = shut;
    return shut();
  };
  expect(await crawl()).toMatchObject({ status: 'partial', pagesCrawled: 1 });
});

// `/index.html` and `/Default.aspx` serve the same as `/`, and `/blog/index.php` the same as
// `/blog/`, so none of them counts as a second page with that title. With `?topic=2` the index
// file is a page of its own.
test('a folder and its index file are one page, which shares its title only with others', async () => {
  const world = await startWorld({ dueTasks: [] });
  const [home, blog] = [page('Home', links('/index.html', '/Default.aspx', '/blog/')), page('Blog', '')];
  const siteUid = siteWith(world, {
    '/': home,
    '/index.html': home,
    '/Default.aspx': home,
    '/blog/': page('Blog', links('/blog/index.php', '/blog/index.php?topic=2')),
    '/blog/index.php': blog,
    '/blog/index.php?topic=2': blog,
  });
  await world.call('crawl.run', { siteUid, async: false });
  const found = listCrawlFindings(world.service.context.stores.workspace, siteUid, { findingKind: 'crawl' });
  // Only the path of the address is shown, so the second line below, for `/blog/index.php`, is
  // about the address with `?topic=2`.
  expect(found.map(({ page_url, detail }) => `${new URL(page_url).pathname}: ${detail}`).sort()).toEqual([
    '/blog/: “Blog” is also the title of /blog/index.php?topic=2.',
    '/blog/index.php: “Blog” is also the title of /blog.',
  ]);
});

// While both addresses serve the same HTML, one page is counted and its broken link told once.
// Once the index file has other links, it counts as a second page with a finding of its own.
test('a site that links to its home page and to its index file has one home page, unless they differ', async () => {
  const world = await startWorld({ dueTasks: [] });
  const home = page('Home', links('/', '/index.html', '/gone'));
  const pages = { '/': home, '/index.html': home };
  const siteUid = siteWith(world, pages);
  // Gives the number of pages read, followed by the path of each finding. A page with two findings
  // would show up twice.
  const broken = async () => {
    const { result } = await world.call('crawl.run', { siteUid, async: false });
    const found = listCrawlFindings(world.service.context.stores.workspace, siteUid);
    return [result!.pagesCrawled, ...found.map(({ page_url }) => new URL(page_url).pathname).sort()];
  };
  expect(await broken()).toEqual([1, '/']);
  // Two broken links on one page, but the expected list has `/index.html` once: they make one
  // finding. The title “Home” is still the same on both pages, and that isn't told either.
  pages['/index.html'] = page('Home', links('/gone', '/gone-too'));
  expect(await broken()).toEqual([2, '/', '/index.html']);
});

// Both findings on the home page depend on another address: the broken link on `/gone`, the shared
// title on `/a`. With `maxPages: 1` only the home page is read, so the crawl can't tell whether
// these have changed and has to keep both findings.
test('a short crawl forgets no broken link or shared title whose other end it didn’t get to', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const pages: Pages = { '/': page('Home', links('/a', '/gone')), '/a': page('Home', '') };
  const siteUid = siteWith(world, pages);
  const ofHome = () =>
    listCrawlFindings(workspace, siteUid)
      .filter(({ page_url }) => new URL(page_url).pathname === '/')
      .map(({ evidence_json }) => JSON.parse(evidence_json).rule)
      .sort();
  await world.call('crawl.run', { siteUid, async: false });
  expect(ofHome()).toEqual(['broken_link', 'duplicate_title']);
  await world.call('crawl.run', { siteUid, async: false, maxPages: 1 });
  expect(ofHome()).toEqual(['broken_link', 'duplicate_title']);
  // Now the home page itself settles it: it has another title and no longer links to `/gone`. Both
  // findings go, although the crawl again reads nothing else.
  pages['/'] = page('Welcome', links('/a'));
  await world.call('crawl.run', { siteUid, async: false, maxPages: 1 });
  expect(ofHome()).toEqual([]);
});

// A page is told only if it asks to be left out and searches brought it clicks. The pages ask in
// different ways: by a robots meta tag, by one for Googlebot in mixed case, by a header, and by a
// tag that only a script adds. `none` means both `noindex` and `nofollow`.
test('pages that ask to be left out are told as long as searches led to them within a year', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { stores } = world.service.context;
  const asks = (content: string, more = '') => `<meta name="robots" content="${content}">${more}`;
  const tiles = page('Tiles', asks('noindex'));
  const pages: Pages = {
    '/': page('Home', asks('noindex', links('/tiles/'))),
    '/tiles/': tiles,
    '/tiles/index.html': tiles,
    '/roofs': page('Roofs', `${asks('index, follow')}<META NAME="Googlebot" CONTENT="nofollow, NoIndex">`),
    '/gutters': () =>
      new Response(page('Gutters', ''), {
        headers: { 'content-type': 'text/html', 'x-robots-tag': 'otherbot: nofollow, googlebot: none' },
      }),
    '/scripted': page(
      'Scripted',
      `<script>document.head.insertAdjacentHTML('beforeend', '${asks('none')}')</script>`,
    ),
    // On purpose.
    '/thanks': page('Thanks', asks('noindex')),
    '/print': page('Print', asks('noindex', '<link rel="canonical" href="/roofs">')),
  };
  const property = `sc-domain:${HOST}`;
  const siteUid = siteWith(world, pages, undefined, { gsc_property: property });
  activateSource(stores.gsc, siteUid, property);
  // Adds two days of search data that end on `last`, with four clicks a day for each path given,
  // so 8 for each call. `/thanks` is listed each time with 0 clicks: it was shown in searches but
  // led nobody there.
  const searches = (last: string, clicked: string[]) =>
    addSearchDays(stores, siteUid, `https://${HOST}`, {
      ...{ last, count: 2 },
      day: () => ({ pages: { ...Object.fromEntries(clicked.map((path) => [path, 4])), '/thanks': 0 } }),
    });
  // Crawls again and gives the pages of the inbox group for this rule, or `undefined` if there is
  // no such group.
  const told = async () => {
    await world.call('crawl.run', { siteUid, async: false });
    const { items } = await world.call('inbox.list', { view: 'open' });
    const group = items.map((entry) => entry.group).find((each) => each?.rule === 'noindex');
    return group?.pages.map(({ url, note }) => `${new URL(url).pathname} ${note}`);
  };
  // Nothing links to them, and for most of the year no search has shown them either.
  searches('2026-01-20', ['/gutters?utm_source=gbp', '/roofs/', '/print', '/tiles/index.html']);
  searches('2026-12-04', ['/', '/roofs', '/scripted']);
  // `/roofs` has 16 clicks because January's 8 for `/roofs/` and December's 8 for `/roofs` are
  // added up; the slash makes no other page of it. The tracking parameter is dropped from
  // `/gutters` likewise. `/print` had clicks too, but names `/roofs` as its canonical address and
  // isn't told.
  expect(await told()).toEqual([
    '/gutters Its header X-Robots-Tag says "otherbot: nofollow, googlebot: none". Within a year, searches brought it 8 clicks.',
    '/roofs Its robots meta tag says "nofollow, NoIndex". Within a year, searches brought it 16 clicks.',
    '/scripted Its robots meta tag says "none". Within a year, searches brought it 8 clicks.',
    '/tiles/index.html Its robots meta tag says "noindex". Within a year, searches brought it 8 clicks.',
  ]);
  // The clock isn't touched here. These later days without clicks are what puts January 2026 more
  // than a year back, so `/gutters` and `/tiles/index.html` drop out. `/roofs` drops out because
  // its tags now allow indexing, and `/scripted` stays for its clicks in December.
  searches('2027-02-04', []);
  pages['/roofs'] = page('Roofs', asks('index'));
  expect(await told()).toEqual([expect.stringMatching('^/scripted ')]);
});

// The stored search days reach back only 56 days from 4 December and hold no clicks. Those of
// March are known to Search Console alone, so the crawl has to ask there: 3 clicks on each of two
// days make the 6 that the finding names.
test('of a new site it also tells of a page that was hidden long ago', async () => {
  const world = await startWorld({ dueTasks: [] });
  await signInToGoogle(world);
  const { stores } = world.service.context;
  const siteUrl = `sc-domain:${HOST}`;
  const search = { query: null, page: `https://${HOST}/roofs`, clicks: 3, impressions: 9, position: 2 };
  const property: StandInProperty = { siteUrl, searches: everyDay('2026-03-01', '2026-03-02', [search]) };
  world.google.searchConsole.properties.push(property);
  const pages = {
    '/': page('Home', '<a href="/roofs">Roofs</a>'),
    '/roofs': '<meta name="robots" content="noindex">',
  };
  const siteUid = siteWith(world, pages, undefined, { gsc_property: siteUrl });
  activateSource(stores.gsc, siteUid, siteUrl);
  addSearchDays(stores, siteUid, `https://${HOST}`, { last: '2026-12-04', count: 56, day: () => ({}) });
  const told = async () => {
    await world.call('crawl.run', { siteUid, async: false });
    // The page has other faults as well, such as having no title, so the tests below look for one
    // finding among several.
    return listCrawlFindings(stores.workspace, siteUid).filter(({ page_url }) => page_url === search.page);
  };
  const hidden = expect.objectContaining({ detail: expect.stringContaining('brought it 6 clicks') });
  expect(await told()).toContainEqual(hidden);
  // When Search Console refuses, the clicks of March can't be looked up again. That is no sign
  // that the page is all right, so the finding has to stay.
  property.refuses = () => refusals.searchNoAccess(siteUrl);
  expect(await told()).toContainEqual(hidden);
});

// Three crawls a month apart leave three records of the home page, the newest first. The two
// newest keep their links, and the oldest loses only those; its title is still there.
test('where pages linked to is forgotten once no change is told by it any more, and nothing else of them', async () => {
  const world = await startWorld({ dueTasks: [] });
  const siteUid = siteWith(world, { '/': page('Home', links('/a')), '/a': page('A', '') });
  for (const day of ['2026-12-08', '2027-01-08', '2027-02-08']) {
    world.clock.set(`${day}T00:00:00Z`);
    await world.call('crawl.run', { siteUid, async: false });
  }
  const { workspace } = world.service.context.stores;
  const home = listPageContentHashes(workspace, siteUid, `https://${HOST}/`);
  expect(home.map(({ title, internal_links_json }) => [title, internal_links_json])).toEqual([
    ['Home', '["/a"]'],
    ['Home', '["/a"]'],
    ['Home', null],
  ]);
});

// Nobody answers at the `www` spelling, and six such links in a row must not look like a site that
// is down. `/5` is linked only in that spelling, yet it counts among the three pages, so these
// links are also tried at the site's own host.
test('links to a spelling of the host that nobody answers at end no crawl', async () => {
  const world = await startWorld({ dueTasks: [] });
  const unanswered = Array.from({ length: 6 }, (_, place) => `https://www.${HOST}/${place}`);
  const siteUid = siteWith(world, {
    '/': page('Home', links(...unanswered, '/gone', '/about')),
    '/about': page('About', ''),
    // It is there all the same, and what an earlier crawl found on it isn't over.
    '/5': page('Five', ''),
  });
  const { result } = await world.call('crawl.run', { siteUid, async: false });
  expect(result).toMatchObject({ status: 'ok', pagesCrawled: 3 });
});

test('a crawl answers at once, and ends when cancelled', async () => {
  const world = await startWorld({ dueTasks: [] });
  // The number of the page after this one: 1 for the home page, which has no `page` parameter,
  // then 2 for `?page=1`. Each page thus links to a new one, and the crawl would not run out of
  // links by itself.
  const next = ({ url }: { url: string }) => Number(new URL(url).searchParams.get('page') ?? 0) + 1;
  const siteUid = siteWith(world, {});
  // Takes the place of the handler that `siteWith` registered with no pages.
  world.internet.host(HOST, (request) =>
    request.url.endsWith('robots.txt')
      ? new Response('')
      : new Response(page('Endless', links(`/${next(request)}?page=${next(request)}`)), {
          headers: { 'content-type': 'text/html' },
        }),
  );
  const { job, result } = await world.call('crawl.run', { siteUid });
  expect([job.terminal, result]).toEqual([false, null]);
  // Waits for more than two requests, so beyond robots.txt at least one page has been answered
  // before the crawl is cancelled. Otherwise there might be no stored page to find at the end.
  await expect.poll(() => world.internet.asked.length).toBeGreaterThan(2);
  await world.call('jobs.cancel', { jobId: job.id });
  expect((await world.call('jobs.wait', { jobId: job.id })).job.state).toBe('cancelled');
  const { workspace } = world.service.context.stores;
  expect(listCollectionRuns(workspace, siteUid)[0]!.summary_json).toContain('job_ended');
  expect(listLatestPageContentHashes(workspace, siteUid).length).toBeGreaterThan(0);
});

// What the inbox promises depends on the cadence of the site: one with scheduled crawls can wait
// for the next, while on a `prospect_only` site the owner has to start it again.
test.each([
  ['sprint_and_hold', 'The next scheduled run makes up for it.'],
  // Nobody crawls these but their owner.
  ['prospect_only', 'Start it again if it is still needed.'],
] as const)('of a crawl cut short on a %s site it says: %s', async (cadence, next) => {
  const world = await startWorld({ dueTasks: [] });
  const siteUid = siteWith(world, { '/': page('Home', '') }, undefined, { cadence_mode: cadence });
  const cutShort = async () => {
    // The new handler never answers: its promise has no way to resolve and only reports, through
    // the outer one, that a request came in. The crawl is therefore certain to be under way when
    // the restart cuts it short.
    const asked = new Promise((resolve) => world.internet.host(HOST, () => new Promise(() => resolve(null))));
    await world.call('crawl.run', { siteUid });
    await asked;
    await world.restart();
    const { checks } = (await world.call('sites.health', { siteUid })).sites[0]!;
    return checks.find(({ key }) => key === 'crawl');
  };
  await world.call('crawl.run', { siteUid, async: false });
  // Taken right after the good crawl, in the form the daemon gives it, without milliseconds. The
  // minute added next sets the broken crawl apart from it, so a mix-up of the two times would
  // show.
  const lastSuccessAt = new Date().toISOString().replace('.000', '');
  await world.clock.advance(60_000);
  expect(await cutShort()).toMatchObject({ detail: 'The last crawl was cut short.', lastSuccessAt });
  expect((await world.call('inbox.list', {})).items).toContainEqual(
    expect.objectContaining({ title: 'Site crawl did not finish', detail: expect.stringContaining(next) }),
  );
  // What was read at another address is no success of this one.
  await world.call('sites.update', { siteUid, url: `https://${HOST}/new` });
  expect(await cutShort()).toMatchObject({ lastSuccessAt: null });
});

test('without a browser, pages are read as they are served, and the crawl says so', async () => {
  const world = await startWorld({ dueTasks: [] });
  const siteUid = siteWith(world, { '/': '<script>document.title = "Home"</script>' });
  // On Windows the client would look for a pipe.
  await world.call('daemon.ping');
  // The platform belongs to the whole process, so the old descriptor is kept and put back even if
  // the test fails. Other tests in the same process would otherwise run as if on Windows.
  const platform = Object.getOwnPropertyDescriptor(process, 'platform')!;
  onTestFinished(() => void Object.defineProperty(process, 'platform', platform));
  // Where Windows would have one, there is none here.
  Object.defineProperty(process, 'platform', { ...platform, value: 'win32' });
  const { result } = await world.call('crawl.run', { siteUid, async: false });
  expect(result).toMatchObject({ status: 'partial', outcome: 'completed', pagesCrawled: 1 });
  // Its scripts may well give it a title.
  const { workspace } = world.service.context.stores;
  expect(listCrawlFindings(workspace, siteUid)).toEqual([]);
  // Unless a crawl with a browser saw that they don't.
  const title = 'The page has no title';
  const seen = { pageUrl: `https://${HOST}/`, severity: 'medium', title, detail: '' } as const;
  // Puts in the finding that a crawl with a browser would have left. The next crawl without one
  // can neither confirm nor refute it, so it has to stay.
  replaceFindingsForKind(workspace, siteUid, 'crawl', [{ ...seen, evidence: { rule: 'missing_title' } }]);
  await world.call('crawl.run', { siteUid, async: false });
  expect(listCrawlFindings(workspace, siteUid)).toMatchObject([{ title }]);
  // The reason for the partial result also has to reach the user, here through triage.
  const { items } = await world.call('triage.list');
  expect(items.map(({ detail }) => detail)).toContainEqual(expect.stringContaining('No Chromium'));
});

// Checking a thousand links against thirty thousand rules takes up to 30 million comparisons. Done
// in one go, they would block the event loop and with it every other call to the daemon.
test('a site that forbids most of its pages in thousands of rules keeps nobody else waiting', async () => {
  const world = await startWorld({ dueTasks: [] });
  const shut = Array.from({ length: 1_000 }, (_, place) => `/shut/${place}`);
  const robots = `User-agent: *\nDisallow: /shut/\n${'Allow: /open/\n'.repeat(30_000)}`;
  const siteUid = siteWith(world, { '/': page('Home', links(...shut)) }, () => new Response(robots));
  let isRead = false;
  // Not awaited yet, so that the loop below can measure while the crawl runs. `finally` sets the
  // flag after a failure too, so the loop ends in any case, and the later `await` brings the error
  // to light.
  const reading = world.call('crawl.run', { siteUid, async: false }).finally(() => {
    isRead = true;
  });
  const turns: number[] = [];
  // Each entry is the processor time used during a pause of 5 ms. If the crawl holds the event
  // loop, the pause can't end, and all that work lands in one large entry.
  while (!isRead) turns.push(await processorTime(() => pause(5)));
  await reading;
  // However slow the computer is.
  expect(Math.max(...turns)).toBeLessThan(sum(turns) / 3);
});
